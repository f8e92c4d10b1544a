/** Keeps the drawing of a stream from taking the whole window: what comes while it rests is drawn in one go. */

/** So many times as long as the draw took. */
const REST_FACTOR = 3;

export function Paced(draw: () => void) {
  let resting = false;
  let due = false;

  function wake() {
    resting = false;
    if (due) request();
  }

  function request() {
    due = resting;
    if (resting) return;
    const start = performance.now();
    draw();
    resting = true;
    // The components are drawn in a microtask that `draw` has queued before this one.
    queueMicrotask(() => setTimeout(wake, REST_FACTOR * (performance.now() - start)));
  }
  return request;
}
