import type { TeachPrefill, TeachPrefillField } from "#core/teach/setup.ts";

export type NewTeachPrefill = { kind: "lesson" | "deck" | "bundle" } & Partial<TeachPrefill> & {
    /** The fields that the assistant filled. */
    prefilled?: TeachPrefillField[];
    ghiChu?: string;
  };

export type NewTeachResult = {
  kind: "lesson" | "deck";
  projectId: string;
  artifactId: string;
  /** The teacher described the work in free words: its job was started, or its setup opened. */
  custom?: "started" | "setup";
  /** A lesson plan and a deck were made together, and their job is started. */
  bundle?: boolean;
};

/** Creates a lesson plan, a deck or both; without a project, in a new one. */
export const NewTeachDialog = (_: {
  projectId: string | null;
  prefill?: NewTeachPrefill;
  /** The AI is to begin at once. */
  startNow?: boolean;
  onCreated: (result: NewTeachResult) => void;
  onCancel: () => void;
}) => null;
