/** Keeps the drawing of a stream from taking the whole window: what comes while it rests is drawn in one go. */

/** A draw that is over within a frame delays nobody. */
const FRAME_MS = 16;
/** So many times as long as the draw took. */
const REST_FACTOR = 3;

/** Quick draws that follow each other without a break add up to a slow one. */
export function Paced(draw: () => void) {
  let busyMs = 0;
  let lastEnd = 0;
  let resting = false;
  let due = false;

  function rest() {
    resting = true;
    setTimeout(() => {
      resting = false;
      if (due) request();
    }, REST_FACTOR * busyMs);
    busyMs = 0;
  }

  function request() {
    due = resting;
    if (resting) return;
    const start = performance.now();
    draw();
    // The components are drawn in a microtask that `draw` has queued before this one.
    queueMicrotask(() => {
      const end = performance.now();
      busyMs = Math.max(0, busyMs - (start - lastEnd) / REST_FACTOR) + (end - start);
      lastEnd = end;
      if (busyMs > FRAME_MS && !resting) rest();
    });
  }
  return request;
}
