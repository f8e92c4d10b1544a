/** Tells the AI what the project's documents are about, in the room that the teacher's note leaves. */

/** An outline of the project's documents, of at most so many characters. */
export type OutlineHook = (projectId: string, budget: number) => string | null | Promise<string | null>;

/** Those that decide what a test, a plan or a deck is about. */
const SKILLS_WITH_OUTLINE = [
  "k12.lesson.body",
  "k12.exam.items",
  "k12.slide.knowledge",
  "k12.deck.outline",
  "k12.deck2.outline",
];
/** What the input contracts allow a note. */
const NOTE_MAX = 1000;
/** A shorter outline would say nothing. */
const LEAST_ROOM = 80;

const hasNote = (input: unknown): input is { ghiChu: string } =>
  typeof input === "object" && input !== null && "ghiChu" in input && typeof input.ghiChu === "string";

/** A copy of the input with the outline in its note, or the input itself. */
export async function appendOutlineToNote(
  outline: OutlineHook | undefined,
  projectId: string,
  skillId: string,
  input: unknown,
) {
  if (!outline || !SKILLS_WITH_OUTLINE.includes(skillId) || !hasNote(input)) return input;
  const note = input.ghiChu.trim();
  const room = NOTE_MAX - note.length - "\n".length;
  if (room < LEAST_ROOM) return input;
  try {
    const text = await outline(projectId, room);
    return text ? { ...input, ghiChu: note === "" ? text : `${note}\n${text}` } : input;
  } catch {
    return input; // The outline is a help, never a condition.
  }
}
