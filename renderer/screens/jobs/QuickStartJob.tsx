import { useEffect, useEffectEvent } from "react";
import { navigate } from "../../shell/navigation.ts";
import { artifactRoute } from "../../shell/routes.ts";

export type QuickStartRequest = { kind: "exam" | "lesson" | "deck"; projectId: string; artifactId: string };

/** Begins the AI work on a document that was just created. What cannot begin at once is left to the document's setup. */
export function QuickStartJob({
  start,
  onDone,
}: {
  start: QuickStartRequest;
  /** The job is noted in the conversation on screen. */
  here?: boolean;
  onDone: (started: boolean) => void;
}) {
  const leave = useEffectEvent(() => {
    onDone(false);
    navigate(artifactRoute(start.kind, start.projectId, start.artifactId, { step: "setup" }));
  });
  useEffect(() => leave(), []);
  return null;
}
