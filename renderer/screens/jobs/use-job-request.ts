import { useState } from "react";
import type { JobView } from "#core/artifact/view.ts";

/**
 * What the teacher has asked the AI for. `isStarting` until the screen shows the job: no second press, and no edit of what
 * the job starts from, may come in between.
 */
export function useJobRequest<Request>(job: Pick<JobView, "id"> | null | undefined) {
  const [asked, setAsked] = useState<{ request?: Request; jobId?: string } | null>(null);
  if (asked?.jobId && asked.jobId === job?.id) setAsked(null);
  return {
    request: asked?.request,
    isStarting: asked !== null,
    ask: (request: Request) => setAsked((earlier) => earlier ?? { request }),
    cancel: () => setAsked(null),
    noteStarted: (jobId: string) => setAsked({ jobId }),
  };
}
