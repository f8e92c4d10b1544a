/*
 * Runs the slide checker on slides written to break one rule each, in hidden windows that really
 * lay out the page and run its script. Most tests go through `check`, which builds a checker of
 * its own for each slide, so those checks do not wait for one another; the test about taking turns
 * shares one checker instead. Only the timeout functions are faked, so the limit for a hang passes
 * when a test advances the clock.
 */
import { readdirSync } from "node:fs";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { Slide } from "#core/teach/slide.ts";
import { testFolder } from "#data/testing/store.ts";
import { sampleDeck } from "#dev/backend/answers/deck/sample.ts";
import { hiddenShell } from "#e2e/hidden-shell.ts";
import { deckAssets, testSlides, testTemplate } from "../../testing/slides.ts";
import { SlideChecker } from "./checker.ts";
import type { DeckAppearance } from "./page-options.ts";

const shell = hiddenShell();

// The limit for a hang runs out when a test says so, not when the machine is busy.
beforeEach(() => void vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] }));
afterEach(() => void vi.useRealTimers());

/**
 * Fills the partial slide up to a whole one and checks it in a folder of its own. The folder must
 * be empty afterwards, which also covers slides that hang or fail. `open` can be replaced to learn
 * when the window is there.
 */
async function check(
  slide: Partial<Slide>,
  appearance: Partial<DeckAppearance> = {},
  open = shell.openDeckCheckWindow,
) {
  const tempDir = testFolder();
  const checker = SlideChecker({ assets: deckAssets, tempDir, open });
  const result = await checker.checkSlide({ slide: testSlides(slide)[0]!, look: null, template: null, ...appearance });
  expect(readdirSync(tempDir)).toEqual([]);
  return result;
}

/**
 * Its right edge is at 1500 + 130.6 = 1630.6 px, which is 30.6 beyond the frame of 1600. The
 * expected 30 is the whole part.
 */
const beyond = '<p style="position:absolute;left:1500px;width:130.6px">x</p>';
/**
 * An empty `right` gives a question without a correct choice, and a level outside the four known
 * ones counts for none of them.
 */
const question = (level: string, right = "data-dung") =>
  `<div data-lx-cau data-muc="${level}"><b data-lx-chon ${right}></b></div>`;

// Some numbers follow from the layout and the limits. The explanation is 900 px high and starts
// below 64 px of padding, so it ends 64 px too low. Twelve questions and step 25 are cut to 10 and
// 20. The form feed in the thrown text becomes a blank. The motion leaves the frame only after
// 1.99 seconds of ticks, and then by 1600 + 130.6 - 1600, reported as 130.
test.each<[string, Partial<Slide>, object]>([
  ["content beyond the frame", { html: beyond }, { trangThai: "can_xem", tranPx: 30, loi: ["Tràn khung 30 px"] }],
  [
    "what is clipped or inside a drawing",
    {
      html: `<div style="overflow:hidden;height:9px"><div style="height:2000px"></div></div><svg style="overflow:visible"><rect width="9000" height="9"/></svg>`,
    },
    { trangThai: "dat" },
  ],
  ["a box that cuts its text", { html: '<p style="height:9px;overflow:hidden">x</p>' }, { loi: ["1 chữ tràn hộp"] }],
  [
    "an explanation that leaves the slide once it is shown",
    { html: question("th").replace("</div>", '<p data-lx-giai style="height:900px">x</p></div>') },
    { trangThai: "can_xem", loi: ["Tràn khung 64 px"] },
  ],
  [
    "forbidden tags",
    { html: '<form><meta http-equiv="refresh" content="0"><script>for(;;);</script></form>' },
    { loi: ["script", "meta", "form"].map((tag) => `Slide có thẻ ${tag} không được dùng`) },
  ],
  [
    "questions and steps",
    { html: `${question("th").repeat(12)}${question("x", "")}<i data-buoc="25"></i>` },
    {
      buoc: 20,
      cau: [0, 10, 0, 0],
      loi: [
        "Câu trắc nghiệm thiếu data-muc (nb, th, vd hoặc vdc)",
        "Câu trắc nghiệm chưa có lựa chọn đúng (data-dung)",
      ],
    },
  ],
  [
    "hooks that throw",
    { js: "return { enter() { throw 'mộ\\ft' }, tick() { throw new Error('hai') } }" },
    { loi: ["Lỗi JS (mở slide): mộ t", "Lỗi JS (chạy): hai"] },
  ],
  ["a syntax error", { js: "let let" }, { loi: [expect.stringMatching(/^Lỗi JS \(nạp\): /)] }],
  [
    "a motion that ends outside",
    {
      html: beyond,
      js: "let t = 0; return { tick(dt) { t += dt; S.firstChild.style.left = t > 1.99 ? '1600px' : 0 } }",
    },
    { tranPx: 130 },
  ],
  [
    "a page that cannot be measured",
    { js: "getComputedStyle = null", html: "<p>x</p>" },
    { loi: ["Không đo được slide này"] },
  ],
])("check of %s", async (_, slide, found) => expect((await check(slide)).check).toMatchObject(found));

test("the slide comes back as written, its texts numbered; a missing font does not fail it", async () => {
  // The old number and the click handler must go, the numbering starts again at 0, and text inside
  // the drawing gets none. The bold word stays although the script removes it, because the slide
  // comes back as written. The script end tags in the text and in the code must not cut the page
  // short.
  const html = String.raw`<style>p{color:red}</style><div data-lx-t="7" onclick="x()"><p data-buoc="1">\(a &lt; b\) <b>x</b></p><svg><text>y</text></svg><h2>&lt;/script&gt;<!-- </script> --></h2></div>`;
  const template = testTemplate({ phong: { tieuDe: "Không Có", than: "Lora" }, logo: "data:image/png;base64,AAAA" });
  expect(await check({ html, js: "S.querySelector('b').remove() // </script><!--" }, { template })).toMatchObject({
    check: { trangThai: "dat", phongThieu: ["Không Có"] },
    html: String.raw`<style>p{color:red}</style><div><p data-buoc="1" data-lx-t="0">\(a &lt; b\) <b>x</b></p><svg><text>y</text></svg><h2 data-lx-t="1">&lt;/script&gt;<!-- </script> --></h2></div>`,
  });
});

test("a slide that hangs is ended by force, and one that is checked meanwhile passes", async () => {
  const opened = Promise.withResolvers<void>();
  const open = () => shell.openDeckCheckWindow().finally(opened.resolve);
  const hanging = check({ html: "<p>x</p>", js: "for (;;);" }, {}, open);
  // Waits for the first window, so that the second check really runs while the other slide hangs.
  await opened.promise;
  expect((await check({ html: "<p>y</p>" })).check.trangThai).toBe("dat");
  await vi.advanceTimersByTimeAsync(8000);
  const { check: hung, html } = await hanging;
  expect([hung.treo, hung.loi, html]).toEqual([true, ["Slide chạy quá lâu, có thể bị treo"], "<p>x</p>"]);
  // A stored result that says the slide hung does not spare it a new check: the script runs again
  // and its own error is reported.
  expect((await check({ kiemTra: hung, js: "throw 'chạy lại'" })).check).toMatchObject({
    treo: false,
    loi: ["Lỗi JS (dựng): chạy lại"],
  });
});

test("checks take turns: neither a failure nor the wait for a slide that hangs is charged to the next", async () => {
  const opened = Promise.withResolvers<void>();
  const open = vi.fn(() => shell.openDeckCheckWindow().finally(opened.resolve));
  // The first check gets no window at all, the second opens one and hangs, the third has to wait
  // for its turn.
  open.mockRejectedValueOnce(new Error("no window"));
  const checker = SlideChecker({ assets: deckAssets, tempDir: testFolder(), open });
  const [refused, hanging, waiting] = testSlides({}, { js: "for (;;);" }, {}).map((slide) =>
    checker.checkSlide({ slide, look: null, template: null }),
  );
  await expect(refused).rejects.toThrow("no window");
  await opened.promise;
  // Lets pending promises run without moving the clock. Two calls to `open` then show that the
  // third check has not begun.
  await vi.advanceTimersByTimeAsync(0);
  expect(open).toHaveBeenCalledTimes(2);
  // The time that passes here counts only against the slide that hangs; the limit of the waiting
  // one starts with its own turn.
  vi.advanceTimersByTime(8000);
  expect([(await hanging!).check.treo, (await waiting!).check.trangThai]).toEqual([true, "dat"]);
});

test("every layout of the kit holds its demonstration slide, in the large letters too", {
  timeout: 120_000,
}, async () => {
  const { slides, giaoDien: look } = sampleDeck({ quiz: [1, 1, 0, 0] });
  // The title is passed as the message, so a failure names the slide whose layout does not hold.
  for (const slide of slides) expect((await check(slide, { look, scale: "lon" })).check.loi, slide.tieuDe).toEqual([]);
});
