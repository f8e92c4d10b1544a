/**
 * Goes from screen to screen and follows the window's hash. A screen with unsaved work puts up a guard, which may hold
 * the teacher back until they have decided.
 */
import { useEffect, useEffectEvent, useMemo, useSyncExternalStore } from "react";
import { formatRoute, parseRoute, type Route } from "./routes.ts";

type LeaveGuard = {
  /** The route keeps the work: nothing to ask. */
  keeps(route: Route): boolean;
  /** Goes on when `proceed` is called, and stays when it never is. */
  ask(proceed: () => void): void;
};

/** The newest last. */
const guards: LeaveGuard[] = [];
const routeListeners = new Set<() => void>();

/** With `replace`, the back button will not return to where the teacher is now. */
export function navigate(route: Route, { replace = false } = {}) {
  const asked = [...guards];
  const passFrom = (index: number) => {
    const guard = asked[index];
    if (!guard) return writeHash(formatRoute(route), replace);
    const next = () => passFrom(index - 1);
    if (!guards.includes(guard) || guard.keeps(route)) next();
    else guard.ask(next);
  };
  passFrom(asked.length - 1);
}

function writeHash(hash: string, replace: boolean) {
  if (replace) history.replaceState(history.state, "", hash);
  else if (location.hash !== hash) location.hash = hash;
  for (const listener of [...routeListeners]) listener();
}

/** Guards the screen while `active`. */
export function useLeaveGuard(active: boolean, guard: LeaveGuard) {
  const keeps = useEffectEvent((route: Route) => guard.keeps(route));
  const ask = useEffectEvent((proceed: () => void) => guard.ask(proceed));
  useEffect(() => {
    if (!active) return;
    const own: LeaveGuard = { keeps: (route) => keeps(route), ask: (proceed) => ask(proceed) };
    guards.push(own);
    return () => {
      guards.splice(guards.indexOf(own), 1);
    };
  }, [active]);
}

/** A replaced hash raises no event of the window, so `navigate` tells the listeners itself. */
function followRoute(listener: () => void) {
  routeListeners.add(listener);
  addEventListener("hashchange", listener);
  return () => {
    routeListeners.delete(listener);
    removeEventListener("hashchange", listener);
  };
}

export function useRoute(): Route {
  const hash = useSyncExternalStore(followRoute, () => location.hash);
  return useMemo(() => parseRoute(hash), [hash]);
}
