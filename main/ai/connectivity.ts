/** One answer to whether the backend service can be reached now: from probes, and from what the services report. */
import type { ChangeTopic } from "#core/base/channels.ts";

interface ConnectivityNeeds {
  health(): Promise<boolean>;
  emit(topic: ChangeTopic): void;
  clock(): Date;
  /** The time between two probes, and the least between two calls of the listeners. */
  intervalMs?: number;
  monotonic?(): number;
}

export function Connectivity(needs: ConnectivityNeeds) {
  const { health, emit, clock, intervalMs = 20_000, monotonic = () => performance.now() } = needs;
  const listeners = new Set<() => unknown>();
  let offlineSince: string | null = null;
  let notifiedAt = Number.NEGATIVE_INFINITY;
  let pendingNotice: NodeJS.Timeout | undefined;
  let probeTimer: NodeJS.Timeout | undefined;
  let probing: Promise<boolean> | undefined;

  function goOffline() {
    if (offlineSince !== null) return;
    offlineSince = clock().toISOString();
    emit("session");
  }

  function goOnline() {
    if (offlineSince === null) return;
    offlineSince = null;
    emit("session");
    notify();
  }

  /** The listeners ask the backend at once. Were they not held back, a connection that flaps would flood it. */
  function notify() {
    const wait = notifiedAt + intervalMs - monotonic();
    if (wait <= 0) return callListeners();
    pendingNotice ??= setTimeout(() => {
      pendingNotice = undefined;
      if (offlineSince === null) callListeners();
    }, wait);
  }

  function callListeners() {
    notifiedAt = monotonic();
    // A listener's failure is its own affair.
    for (const listener of [...listeners]) new Promise((resolve) => resolve(listener())).catch(() => {});
  }

  /** Whoever asks while a probe runs shares its answer. */
  function probe() {
    probing ??= new Promise<boolean>((resolve) => resolve(health()))
      .catch(() => false)
      .then((healthy) => {
        probing = undefined;
        if (healthy) goOnline();
        else goOffline();
        return healthy;
      });
    return probing;
  }

  return {
    online: () => offlineSince === null,
    offlineSince: () => offlineSince,
    probe,
    /** A call found the backend unreachable. */
    markFailed() {
      goOffline();
      if (probeTimer) probe();
    },
    /** A call reached the backend. */
    markOk: goOnline,
    /** Calls the listener whenever the connection returns; answers the way to end that. */
    onOnline(listener: () => unknown) {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
    start() {
      if (probeTimer) return;
      probeTimer = setInterval(probe, intervalMs);
      probe();
    },
    stop() {
      clearInterval(probeTimer);
      clearTimeout(pendingNotice);
      probeTimer = pendingNotice = undefined;
    },
  };
}
export type Connectivity = ReturnType<typeof Connectivity>;
