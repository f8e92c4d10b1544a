/** A question as it is asked, with what the teacher has chosen about the project's documents. */
import type { PassageRef } from "#core/assistant/context.ts";
import type { ChatInput } from "#core/assistant/input.ts";

export interface Question extends Pick<ChatInput, "screen" | "context" | "commands" | "kieu"> {
  /** Null on the home screen. */
  projectId: string | null;
  text: string;
  query?: string;
  passages?: PassageRef[];
  pinned?: true;
  takenOff?: string[];
  files?: string[];
  /** The application asks, at a time that the teacher set. */
  scheduled?: true;
}
