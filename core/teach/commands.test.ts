/*
 * Checks which payloads the input schemas of the teach and deck commands take, without running a
 * command. Creation is tried through both the bundle and the single command, which share their
 * fields and must refuse the same ones. The other commands are only asked whether a payload
 * passes.
 */
import { expect, test } from "vitest";
import { BUNDLE_COMMANDS, TEACH_COMMANDS, TEACH_JOB_COMMANDS } from "./commands.ts";
import { DECK_COMMANDS, DECK_EDIT_COMMANDS } from "./deck-commands.ts";

const ID = "00000000-0000-0000-0000-000000000001";
const version = { artifactId: ID, versionId: ID, revision: 1 };
const pack = { mon: "toan", lop: 10, chuong: 1, chuDe: 2 };
const custom = { tuyBien: true, mon: "toan", lop: 10, chuDe: " Hàm số " };

// The last column holds the paths of the expected issues; an empty list means that the input is
// accepted. In the half chosen, half written case, `chuong` stays beside `tuyBien`, so neither
// form of the union fits and the issue lies at `scope` itself.
test.each([
  ["in a new project", { projectId: null }, []],
  ["in a new project with a name", { projectId: null, projectName: " Lớp 10A " }, []],
  ["in a project that has its name", { projectId: ID, projectName: "Lớp 10A" }, ["projectName"]],
  ["with a topic of the teacher's own", { projectId: ID, scope: custom }, []],
  ["with a topic that is half chosen, half written", { projectId: ID, scope: { ...pack, ...custom } }, ["scope"]],
  ["with a blank lesson name", { projectId: ID, tenBai: "  " }, ["tenBai"]],
])("lesson plans and decks are created %s", (_, fields, paths) => {
  // `fields` comes last so that a case can replace the default scope.
  const input = { scope: pack, prefilled: [], ...fields };
  const bundle = BUNDLE_COMMANDS.createBundle.input.safeParse(input);
  // The objects are strict: `kind` is required here, and the bundle command would refuse it.
  const single = TEACH_COMMANDS.createTeach.input.safeParse({ ...input, kind: "deck" });
  expect(bundle.error?.issues.map((issue) => issue.path.join(".")) ?? []).toEqual(paths);
  expect(single.error?.issues.map((issue) => issue.path.join(".")) ?? []).toEqual(paths);
});

test("the refusal of a project name says why", () => {
  const input = { projectId: ID, projectName: "x", scope: pack, prefilled: [] };
  const [issue] = BUNDLE_COMMANDS.createBundle.input.safeParse(input).error?.issues ?? [];
  expect(issue?.message).toBe("projectName chỉ đi với dự án mới");
});

/**
 * `viTri` counts from 1, so 60 passes and 0 does not, while `start` below counts from 0 and is
 * refused at 60.
 */
const target = { ...version, viTri: 60 };
const edit = { conversationId: null, projectId: ID, text: " Đổi màu ", deck: target };
// Lengths count after trimming: " ab " leaves 2 characters where 3 are needed, and 1000 letters
// between two blanks still fit the maximum of 1000.
test.each([
  [TEACH_COMMANDS.briefTeachWish, { kind: "lesson", text: " ab " }, false],
  [TEACH_COMMANDS.briefTeachWish, { kind: "lesson", text: ` ${"x".repeat(1000)} ` }, true],
  [TEACH_JOB_COMMANDS.estimateTeachJob, { part: "bundle", projectId: null }, true],
  [TEACH_JOB_COMMANDS.estimateTeachJob, { part: "bundle", artifactId: ID }, false],
  [DECK_COMMANDS.deckFrameUrl, { artifactId: ID, versionId: ID, mode: "sua", start: 0, deXuat: false }, true],
  [DECK_COMMANDS.deckFrameUrl, { artifactId: ID, versionId: ID, mode: "sua", start: 60, deXuat: false }, false],
  [DECK_COMMANDS.saveDeckBody, { ...version, giaoDien: null, slides: [] }, true],
  [DECK_EDIT_COMMANDS.editDeck, edit, true],
  [DECK_EDIT_COMMANDS.editDeck, { ...edit, text: "  " }, false],
  [DECK_EDIT_COMMANDS.editDeck, { ...edit, conversationId: 0 }, false],
  [DECK_EDIT_COMMANDS.editDeck, { ...edit, route: "#/settings" }, false],
  [DECK_EDIT_COMMANDS.editDeck, { ...edit, deck: { ...target, viTri: 0 } }, false],
])("input %# of a teach command", ({ input }, payload, ok) => {
  expect(input.safeParse(payload).success).toBe(ok);
});
