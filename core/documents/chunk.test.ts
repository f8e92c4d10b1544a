import { expect, test } from "vitest";
import { Chunk, RowRange } from "./chunk.ts";

const doc = "0a1b2c3d-0000-0000-0000-00000000000f";
const passage = {
  id: `${doc}:c3`,
  sectionId: null,
  order: 3,
  unit: "passage",
  label: null,
  path: "",
  text: "Điều 5 😀",
  chars: 9,
  blockIds: [`${doc}:p1:b1`],
  rows: null,
  firstPage: 1,
  lastPage: 2,
  positions: [
    { page: 1, bbox: null, quality: "none" },
    { page: 2, docxPath: null },
  ],
  keywords: [],
  questions: [],
  enrichedBy: null,
};
const rows = [{ block: `${doc}:p1:b1`, from: 2, to: 2 }];

const idBroken = ["id", "mã đoạn theo thứ tự"];
const rowsBroken = ["rows", "rows chỉ ở table_rows"];
const pagesBroken = ["lastPage", "trang cuối trước trang đầu"];
const charsBroken = ["chars", "chars là độ dài của text"];
const keywordsBroken = ["keywords", "từ khoá chỉ ở dòng section_summary"];
const sectionBroken = ["sectionId", "tóm tắt mục cần mục"];

test.each([
  [{}, []],
  [{ unit: "table_rows", rows }, []],
  [{ unit: "section_summary", sectionId: `${doc}:s1`, keywords: ["hàm số"], enrichedBy: "model" }, []],
  [{ order: 4 }, [idBroken]],
  [{ unit: "table", rows }, [rowsBroken]],
  [{ unit: "table_rows" }, [rowsBroken]],
  [{ firstPage: 5, lastPage: 4 }, [pagesBroken]],
  [{ chars: 8 }, [charsBroken]],
  [{ questions: ["Hàm số là gì?"] }, [keywordsBroken]],
  [{ enrichedBy: "user" }, [keywordsBroken]],
  [{ unit: "section_summary" }, [sectionBroken]],
  [
    { order: 4, rows, firstPage: 3, chars: 0, keywords: ["hàm số"] },
    [idBroken, rowsBroken, pagesBroken, charsBroken, keywordsBroken],
  ],
  [
    { order: 4, unit: "section_summary", rows, lastPage: 0 },
    ["lastPage", idBroken, rowsBroken, pagesBroken, sectionBroken],
  ],
])("a chunk reports every rule that it breaks: %j", (change, broken) => {
  const issues = Chunk.safeParse({ ...passage, ...change }).error?.issues ?? [];
  expect(issues.map(({ code, path, message }) => (code === "custom" ? [path[0], message] : path[0]))).toEqual(broken);
});

test("a row range does not run backwards", () => {
  expect(RowRange.safeParse({ block: `${doc}:p1:b1`, from: 3, to: 2 }).error?.issues).toMatchObject([
    { path: ["to"], message: "from không sau to" },
  ]);
});
