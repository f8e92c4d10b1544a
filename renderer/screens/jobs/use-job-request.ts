import { useState } from "react";
import type { JobView } from "#core/artifact/view.ts";

/**
 * What the teacher has asked the AI for. `isStarting` until the screen shows the job: no second press, and no edit of what
 * the job starts from, may come in between. Another job that begins meanwhile ends the request, which could only fail.
 */
export function useJobRequest<Request>(job: Pick<JobView, "id"> | null | undefined) {
  /** `after` is the job that was shown before. */
  const [asked, setAsked] = useState<{ request?: Request; after: string | undefined } | null>(null);
  if (asked && asked.after !== job?.id) setAsked(null);
  return {
    request: asked?.request,
    isStarting: asked !== null,
    ask: (request: Request) => setAsked((earlier) => earlier ?? { request, after: job?.id }),
    cancel: () => setAsked(null),
    noteStarted: () => setAsked((earlier) => earlier && { after: earlier.after }),
  };
}
