/*
 * Parses inputs with the schemas and compares the whole list of issues, so a case fails on a
 * missing or an extra one. The cases spread shared partial inputs and add the field under test.
 */
import { expect, test } from "vitest";
import { Anchor, RetrievalRequest } from "./retrieval.ts";
import { RETRIEVAL_COMMANDS } from "./retrieval-commands.ts";

/**
 * Its one "f" is the last digit, so replacing "f" by "e" gives the well-formed id of another
 * document.
 */
const doc = "0a1b2c3d-0000-0000-0000-00000000000f";
const request = { projectId: doc, budgetChars: 1, forAi: true };
const mark = { documentId: doc, excluded: true };
const search = { projectId: doc };

// An empty list expects acceptance. The query limit of 500 counts before trimming: a blank and 499
// letters pass, a blank and 500 letters fail although 500 would remain.
test.each([
  [Anchor, { kind: "chunk", id: `${doc}:c1` }, []],
  [Anchor, { kind: "block", id: `${doc}:s1` }, [["id", "mã không đúng loại neo"]]],
  [RetrievalRequest, { ...request, query: "  " }, [["query", "cần câu hỏi hay neo"]]],
  [RetrievalRequest, { ...request, query: "  ", anchors: [{ kind: "chunk", id: `${doc}:c1` }] }, []],
  [RETRIEVAL_COMMANDS.setNotForAi.input, { ...mark, targetId: `${doc}:s1` }, []],
  [RETRIEVAL_COMMANDS.setNotForAi.input, { ...mark, targetId: `${doc}:n1` }, [["targetId", "mã khối hay mã mục"]]],
  [
    RETRIEVAL_COMMANDS.setNotForAi.input,
    { ...mark, targetId: `${doc.replace("f", "e")}:s1` },
    [["targetId", "đích thuộc tài liệu khác"]],
  ],
  [RETRIEVAL_COMMANDS.tryRetrieve.input, { ...search, query: ` ${"a".repeat(499)}` }, []],
  [RETRIEVAL_COMMANDS.tryRetrieve.input, { ...search, query: ` ${"a".repeat(500)}` }, [["query", expect.anything()]]],
  [RETRIEVAL_COMMANDS.tryRetrieve.input, { ...search, query: "  " }, [["query", expect.anything()]]],
])("searching and marking: %#", (schema, value, broken) => {
  const issues = schema.safeParse(value).error?.issues ?? [];
  expect(issues.map(({ path, message }) => [path[0], message])).toEqual(broken);
});
