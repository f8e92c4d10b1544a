/*
 * Runs lesson bodies, reviews and edits through the functions that clean, choose, print and
 * compare them, then judges whole plans and decks with the gates. The cases start from a valid
 * setup or body made by `teachSetup` and `lessonBody` and change just the fields under test, so an
 * expected difference traces back to those fields. The gate tests spread the shared `draft` and
 * pass the report through `told`, which flattens it to two strings that can be compared at once.
 */
import { expect, test } from "vitest";
import { lessonBody, OUTCOME, teachSetup } from "../testing/teach.ts";
import { DeckModel } from "./deck-model.ts";
import { deckGates, lessonGates } from "./gate-rules.ts";
import { TeachGateReport } from "./gates.ts";
import { changedLessonUnits, figuresKeptInOrder, lessonFigureNumbers } from "./lesson-body.ts";
import { checkLessonBody, checkLessonReview, pickLessonBody } from "./lesson-checks.ts";
import { type ActivityFigure, LessonBody, type LessonModel } from "./lesson-model.ts";
import { lessonPlanText } from "./lesson-text.ts";
import { withQuizPreset } from "./setup-rules.ts";
import { DEFAULT_SLIDE_CHECK } from "./slide.ts";

const figure = (o: ActivityFigure["o"], chuThich = "Bảng"): ActivityFigure => ({
  o,
  chuThich,
  hinh: { kieu: "bang", dong: [["x", "y"]], moTa: "" },
});
const [content, product] = [figure("noiDung"), figure("sanPham")];

test("a written body is cleaned until it can be stored, and refused only for its minutes", () => {
  // The cast lets a place through that the type forbids. That figure goes first, then the limit of
  // two applies to the three left, so the product and one content figure stay. Three activities
  // with two each use up the plan's six, and the fourth loses its list altogether, because a
  // stored list may not be empty.
  const hinh = [{ ...content, o: "mucTieu" as "noiDung" }, figure("sanPham", "HÌNH 3 :\n$x$"), content, content];
  // Y9 points past the topic's outcomes and Y1 comes twice, so a single code remains.
  const first = { yccd: ["Y1", "Y9", "Y1"], mucTieu: "a—".repeat(1000), hinh };
  const checked = checkLessonBody(teachSetup(), lessonBody(first, { hinh }, { hinh }, { hinh }));
  // Parsing throws if the cleaned body still breaks the stored record, so this line is a check
  // too.
  const { hoatDong } = LessonBody.parse(checked.body);
  expect(hoatDong.map((activity) => activity.hinh?.length)).toEqual([2, 2, 2, undefined]);
  expect(hoatDong[0]).toMatchObject({ yccd: [OUTCOME], hinh: [{ chuThich: "$x$" }, content] });
  expect(checkLessonBody(teachSetup(), lessonBody({ phut: 4 }))).toEqual({ ok: false, reason: "minutes" });
});

// Length alone does not decide: 3001 beats 3000, yet a second body of 4500 wins over a first one
// of 4600.
test.each([
  [4499, 3000, 4499],
  [3000, 3001, 3001],
  [4600, 4500, 4500],
])("of bodies with %i and %i characters, %i are kept", (first, second, chars) => {
  // Both candidates share one body, so only `chars` reveals which was picked.
  const body = lessonBody();
  expect(pickLessonBody({ body, chars: first }, { body, chars: second })).toEqual({ body, chars, regenerated: true });
});

test("a review has eight items, and short notes on what is not met", () => {
  // One met item and seven unmet ones carry the same note of 30 words. The met one loses it, the
  // others keep 18 words with line feeds turned into spaces.
  const items = [true, ...Array(7).fill(false)].map((dat) => ({ dat, ghiChu: "từ\n".repeat(30) }));
  expect(checkLessonReview({ items: items.slice(1) }).ok).toBe(false);
  expect(checkLessonReview({ items }).items?.slice(0, 2)).toEqual([
    { dat: true, ghiChu: "" },
    { dat: false, ghiChu: "từ ".repeat(18).trim() },
  ]);
});

test("the plain text numbers figures in print order and shows what is missing", () => {
  // The product figure is listed first but printed after the content, hence the numbers 2 and 1 in
  // list order.
  const body = lessonBody({ hinh: [product, content], sanPham: " " }, { hinh: [content] });
  body.mucTieu.phamChat = [""];
  expect(lessonFigureNumbers(body)).toEqual([[2, 1], [3], [], []]);
  const text = lessonPlanText(teachSetup(), body);
  expect(text).toContain("3. Về phẩm chất\n- (chưa có)\nII.");
  expect(text).toContain("Đồ thị.\n[Hình 1. Bảng: bảng x | y]\nc) Sản phẩm: (chưa có)\n[Hình 2.");
});

test("an edit may only remove figures, and marks the units that it changed", () => {
  const stored = lessonBody({ hinh: [product, content] });
  // Removing the product passes; swapping the two or repeating one does not, even though the count
  // stays at two.
  const edits = [[content], [content, product], [product, product]].map((hinh) => lessonBody({ hinh }, { phut: 1 }));
  expect(edits.map((edited) => figuresKeptInOrder(stored, edited))).toEqual([true, false, false]);
  // The removed figure counts against the product unit it belonged to. The content unit stays
  // unmarked although its figure moved up in the list.
  expect(changedLessonUnits(stored, edits[0]!)).toEqual(["hd1.san_pham", "hd2.phut"]);
});

const stamp = [{ code: "gdpt2018", version: "1", checksum: "a".repeat(64) }];
const draft = { stamp, installed: null, approved: false, acks: new Map() };
/**
 * Parsing the report first makes each gate test check its shape as well.
 */
const told = (report: TeachGateReport) => ({
  results: TeachGateReport.parse(report)
    .rows.map(({ result }) => result)
    .join(" "),
  keys: report.violations.map(({ key }) => key).join(" "),
});

test("the gates of a plan find empty units, wrong minutes and activities without an outcome", () => {
  const model = (body: LessonBody | null, setup = teachSetup()) => ({ setup, body }) as LessonModel;
  const step = { gvHs: "a", sanPham: "" };
  // Three steps without a product give three empty units, and the 0 minutes break both the
  // activity's own rule and the total.
  const faulty = model(
    lessonBody(
      { phut: 0, yccd: [] },
      { toChuc: [step, step, step, step].with(3, { gvHs: "a", sanPham: "b" }) as never },
    ),
  );
  const report = lessonGates({ ...draft, model: faulty });
  expect(told(report)).toEqual({
    results: "na na block block pending warn pass",
    keys: "unit:hd2.buoc1 unit:hd2.buoc2 unit:hd2.buoc3 minutes_zero:hd1 minutes_total unapproved anchor_missing:hd1",
  });
  // The last violation is the only warning. Acknowledging it under its key and fingerprint clears
  // the warning count but leaves the five blocking ones: three units and two about minutes. The
  // missing approval is not among the five.
  const { key, fingerprint } = report.violations.at(-1)!;
  const acks = new Map([[key, [{ fingerprint: fingerprint!, ackedAt: "2025-01-05T00:00:00Z" }]]]);
  expect(lessonGates({ ...draft, acks, model: faulty })).toMatchObject({ blockingOutsideP10: 5, unackedWarnings: 0 });
  const custom = teachSetup({ chuDe: { ...teachSetup().chuDe, yccd: [] } });
  expect(told(lessonGates({ ...draft, model: model(null, custom) })).results).toBe(
    "na na pending pending pending na pass",
  );
});

test("the gates of a deck count its quiz questions and unchecked slides", () => {
  // The default quiz asks for 3, 3, 2, 0, so a single question at the third level is one short and
  // yields `deck_level:l3`.
  const kiemTra = { ...DEFAULT_SLIDE_CHECK, cau: [3, 3, 1, 0] };
  const slide = { id: "s0001", loai: "quiz", tieuDe: "", html: "", js: "", ghiChu: "", kiemTra };
  const deck = { format: 2, setup: withQuizPreset(teachSetup()), giaoDien: null, edited: [], prefilled: [] };
  const judged = (slides: object[]) => told(deckGates({ ...draft, model: DeckModel.parse({ ...deck, slides }) }));
  expect(judged([])).toEqual({ results: "na na warn pending pending pass", keys: "deck_count unapproved" });
  expect(judged([slide])).toEqual({
    results: "na na warn warn pending pass",
    keys: "deck_level:l3 check:s0001 unapproved",
  });
});
