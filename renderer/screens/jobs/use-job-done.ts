import { useEffect, useRef } from "react";
import type { JobView } from "#core/artifact/view.ts";
import { isActiveJobStatus } from "./job-status.ts";

/** Calls `onDone` when a job that was seen at work has ended well; not for one that was over when the screen opened. */
export function useJobDone(job: Pick<JobView, "id" | "status"> | null, onDone: () => void) {
  const lastSeen = useRef(job);
  useEffect(() => {
    const before = lastSeen.current;
    lastSeen.current = job;
    if (job?.status === "done" && before?.id === job.id && isActiveJobStatus(before.status)) onDone();
  });
}
