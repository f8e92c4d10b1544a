import { expect, test } from "vitest";
import { withQuizPreset } from "#core/teach/setup-rules.ts";
import { DEFAULT_SLIDE_CHECK } from "#core/teach/slide.ts";
import { lessonBody, teachSetup } from "#core/testing/teach.ts";
import { fakeJob } from "../testing/fake-exam.ts";
import { fakeDeck, fakeLesson, fakeSlide } from "../testing/fake-teach.ts";
import { teachViolationSummary, teachViolationText } from "../texts/teach-violations.ts";
import { deckScreenFacts, lessonScreenFacts } from "./screen-facts.ts";
import { confirmFacts } from "./setup/confirm-facts.ts";
import { generationLockReason, type TeachView } from "./view.ts";

const { version, project } = fakeLesson();
const job = fakeJob([]);
const nameless = { setup: teachSetup({ tenBai: " " }) };

test.each<[TeachView, string | null, string]>([
  [fakeLesson({}, { readOnly: true, project: { ...project, archived: true } }), "offline", "Dự án đang lưu trữ"],
  [fakeLesson(nameless, { version: { ...version, status: "approved" } }), null, "Phiên bản đã duyệt"],
  [fakeLesson(nameless), "offline", "Giáo án chưa hợp lệ ở mục Tên bài dạy"],
  [fakeDeck({ setup: withQuizPreset(teachSetup(), [1, 1, 0, 0]) }), null, "Tổng hiện tại là 2."],
  [fakeLesson({}, { job }), "offline", "offline"],
  [fakeDeck({}, { job, readOnly: true }), null, "đang có một tác vụ AI"],
])("one reason at a time locks a generation: %#", (view, aiLock, reason) => {
  expect(generationLockReason(view, view.model.setup, aiLock)).toContain(reason);
});

test("the confirm card names the levels that have questions, and the beginning of a long wish", () => {
  const setup = withQuizPreset(teachSetup({ ghiChu: `${"a".repeat(139)} b` }), [3, 0, 2, 0]);
  const values = confirmFacts(fakeDeck({ setup }), "Mẫu trường").map(({ value }) => value);
  expect(values.slice(2)).toEqual(["5 câu: 3 nhận biết, 2 vận dụng", "Mẫu trường", `${"a".repeat(139)}…`]);
});

test("violations name their place", () => {
  const [step] = lessonBody().hoatDong[0].toChuc;
  const lesson = fakeLesson({ body: lessonBody({ sanPham: "", toChuc: [step, { ...step, gvHs: "" }, step, step] }) });
  expect(teachViolationSummary(lesson)[0]).toContain(
    "2 mục bắt buộc theo CV5512: Hoạt động 1, c) Sản phẩm; Hoạt động 1, d) Bước 2: Thực hiện nhiệm vụ.",
  );
  const slides = (["can_xem", "chua_viet"] as const).map((trangThai, at) =>
    fakeSlide(at + 1, { kiemTra: { ...DEFAULT_SLIDE_CHECK, trangThai } }),
  );
  const deck = fakeDeck({ slides });
  expect(teachViolationSummary(deck)).toEqual(["1 slide cần xem lại: slide 1.", "1 slide chưa viết: slide 2."]);
  expect(deck.gates.violations.map((each) => teachViolationText(deck, each))).toContain(
    "Mức Vận dụng: thiết lập cần 2 câu, deck có 0 câu",
  );
});

test("the assistant hears of the activity or the slide in front of the teacher, and of nothing with AI off", () => {
  const ids = (...shown: Parameters<typeof lessonScreenFacts>) =>
    lessonScreenFacts(...shown).items[0]!.facts.map(({ id }) => id.replace("lesson.", ""));
  expect(ids(fakeLesson({ body: null }), "plan", 1)).toEqual(["setup", "yccd", "status", "gates"]);
  expect(ids(fakeLesson(), "plan", 2).slice(4)).toEqual(["minutes", "activity"]);
  expect(ids(fakeLesson(), "export", 2).slice(4)).toEqual(["minutes"]);

  expect(deckScreenFacts(fakeDeck(), "slides", 9)).toMatchObject({
    items: [{ label: "Hàm số · v1 · Slide 1" }],
    deck: { viTri: 1 },
  });
  expect(deckScreenFacts(fakeDeck(), "export", 2)).toMatchObject({ items: [{ label: "Hàm số · v1" }], deck: null });
  expect(deckScreenFacts(fakeDeck({}, { job }), "slides", 2).deck).toBeNull();
  const off = fakeDeck({}, { project: { ...project, aiOff: true } });
  expect(deckScreenFacts(off, "slides", 2)).toMatchObject({ items: [], commands: [], deck: null });
});
