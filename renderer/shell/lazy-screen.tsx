import { type ComponentType, useEffect, useState } from "react";

/**
 * A screen, or a large part of one, whose code is read when it is first shown. React's own `lazy` holds it back for
 * 300 ms once its fallback was drawn; the code comes from this machine in a tenth of that.
 */
export function lazyScreen<Props extends object>(load: () => Promise<ComponentType<Props>>) {
  let Loaded: ComponentType<Props> | undefined;
  /** A screen that was read beforehand is drawn at once: no key is lost between it and the one before. */
  async function prepare() {
    Loaded = await load();
  }
  // biome-ignore lint/correctness/noComponentHookFactories: made once, when its module loads
  function LazyScreen(props: Props) {
    const [, redraw] = useState(0);
    const Screen = Loaded;
    useEffect(() => {
      if (Screen) return;
      prepare().then(
        () => redraw(1),
        // Thrown while drawing, the failure reaches the screen's guard, which offers another try.
        (error) =>
          redraw(() => {
            throw error;
          }),
      );
    }, []);
    return Screen ? <Screen {...props} /> : null;
  }
  return Object.assign(LazyScreen, { prepare });
}
