import { expect, test } from "vitest";
import type { z } from "zod";
import { COMMANDS, findCommand } from "./commands.ts";

const inOrder = `
  ping copyText showAppMenu getSession saveProfile refreshServerState signOut getStoreSummary getUsage listProjects
  listRecentProjects getProject createProject openProject setProjectArchived deleteProject listProjectActivity
  getSettings saveSettings detectLocalAi getOnboarding saveOnboarding createSampleProject listConversations
  listRecentConversations latestConversation getConversation sendMessage stopMessage markCardRun noteJobInChat
  deleteConversations deleteAllConversations deleteConversation
  listExamSubjects getCurriculum createExam listExams getExam saveExamSetup saveQuestion setEssayPoints ackWarning
  approveExam saveMatrixCsv
  estimateExamJob startExamJob cancelExamJob
  previewExam exportExam revealExport getExamExport saveExamExportOptions
  createTeach briefTeachWish listTeach getLesson saveLessonSetup saveLessonBody ackLessonWarning approveLesson
  estimateTeachJob startLessonJob cancelTeachJob
  getDeck saveDeckSetup saveDeckSlide saveDeckBody ackDeckWarning approveDeck deckFrameUrl
  listDeckTemplates uploadDeckTemplate removeDeckTemplate
  startDeckJob
  editDeck applyDeckEdit
  exportTeach
  createBundle
  importDocument importDocumentNewProject readDocumentAgain listDocuments getDocument
  saveResearch listResearch getResearch renameResearch deleteResearch researchToDocument saveAnswerFile
  getProjectSpace setProjectInstructions setProjectMemory refreshProjectMemory setProjectPinned saveProjectSchedule
  deleteProjectSchedule suggestProjectText runProjectSchedule
  getDocumentPassages setDocumentGenre setNotForAi tryRetrieve previewDocumentContext
  getPageImage
  getUpdateState checkForUpdate downloadUpdate installUpdate
  previewDisplayReport sendDisplayReport
`;

test("the table holds its 112 commands in order", () => {
  expect(Object.keys(COMMANDS)).toEqual(inOrder.trim().split(/\s+/));
  expect(Object.keys(COMMANDS)).toHaveLength(112);
  expect(findCommand("ping")).toBe(COMMANDS.ping);
  expect(findCommand("toString")).toBeUndefined();
});

/** The paths of all records inside a schema that take fields they do not list. */
function openRecords(schema: z.core.$ZodType, path: string, seen = new Set<unknown>()): string[] {
  if (seen.has(schema)) return [];
  seen.add(schema);
  const def = schema._zod.def as z.core.$ZodTypeDef & { shape?: object; catchall?: z.core.$ZodType };
  const open = def.type === "object" && def.catchall?._zod.def.type !== "never" ? [path] : [];
  const inner = Object.entries({ ...def, ...def.shape }).flatMap(([name, value]) =>
    (Array.isArray(value) ? value : [value])
      .filter((part): part is z.core.$ZodType => typeof part === "object" && part !== null && "_zod" in part)
      .flatMap((part) => openRecords(part, `${path}.${name}`, seen)),
  );
  return [...open, ...inner];
}

test.each(Object.entries(COMMANDS))("%s takes and answers closed records only", (_, { input, output }) => {
  expect([...openRecords(input, "input"), ...openRecords(output, "output")]).toEqual([]);
  for (const payload of [null, undefined, [], "{}", 0]) expect(input.safeParse(payload).success).toBe(false);
});
