import type { QuickStartTask } from "#core/app/onboarding.ts";
import type { ArtifactKind } from "#core/artifact/record.ts";

/** What the teacher just did, as far as the first steps on the home screen care. */
export type QuickStartEvent =
  | { kind: "project_created"; sample: boolean }
  | { kind: "artifact_opened"; artifact: ArtifactKind; sample: boolean }
  | { kind: "assistant_answered" }
  | { kind: "job_done"; generation: boolean; sample: boolean }
  | { kind: "exported"; format: string };

/** The first step that the event completes, if any: looking counts in the sample project, making only outside it. */
export function quickStartStep(event: QuickStartEvent): QuickStartTask | undefined {
  switch (event.kind) {
    case "artifact_opened":
      return event.sample && event.artifact === "exam" ? "view_sample_exam" : undefined;
    case "assistant_answered":
      return "ask_assistant";
    case "project_created":
      return event.sample ? undefined : "create_project";
    case "job_done":
      return event.generation && !event.sample ? "first_generation" : undefined;
    case "exported":
      return event.format === "pdf" ? "export_pdf" : undefined;
  }
}
