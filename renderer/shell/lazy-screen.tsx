import { type ComponentType, useEffect, useState } from "react";
import type { Route } from "./routes.ts";

type Screen = ComponentType<{ route: Route }>;

/**
 * A screen whose code is read when it is first shown. React's own `lazy` holds a screen back for 300 ms once its
 * fallback was drawn; the code comes from this machine in a tenth of that.
 */
export function lazyScreen(load: () => Promise<Screen>): Screen {
  let Loaded: Screen | undefined;
  // biome-ignore lint/correctness/noComponentHookFactories: made once, by the table of screens
  return function LazyScreen({ route }) {
    const [, redraw] = useState(0);
    useEffect(() => {
      if (Loaded) return;
      load().then(
        (screen) => {
          Loaded = screen;
          redraw(1);
        },
        // Thrown while drawing, the failure reaches the screen's guard, which offers another try.
        (error) =>
          redraw(() => {
            throw error;
          }),
      );
    }, []);
    return Loaded ? <Loaded route={route} /> : null;
  };
}
