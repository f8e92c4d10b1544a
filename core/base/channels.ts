/** How the interface page and the main process address each other: three channels and the topics of a change. */

/** The page asks with a command name and a payload; the answer is one `CommandReply`. */
export const COMMAND_CHANNEL = "lessora:command";
/** The main process announces one of `CHANGE_TOPICS`. */
export const CHANGED_CHANNEL = "lessora:changed";
/** The main process sends the events of a streamed assistant answer. */
export const STREAM_CHANNEL = "lessora:stream";

/** A topic carries no data: the screens that depend on it read their data again. */
export const CHANGE_TOPICS = [
  "session",
  "usage",
  "projects",
  "conversation",
  "settings",
  "exams",
  "jobs",
  "lessons",
  "window",
  "documents",
  "onboarding",
  "help",
  "update",
] as const;
export type ChangeTopic = (typeof CHANGE_TOPICS)[number];

export const isChangeTopic = (value: unknown): value is ChangeTopic => CHANGE_TOPICS.includes(value as ChangeTopic);
