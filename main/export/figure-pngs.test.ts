import { expect, test, vi } from "vitest";
import type { PrintDocument } from "#core/artifact/print-document.ts";
import { testCore } from "../testing/core.ts";
import { exportDesktop } from "../testing/exports.ts";
import { figurePngLookup } from "./figure-pngs.ts";

const withFigures = (...svgs: string[]): PrintDocument => ({
  kind: "lesson",
  code: null,
  footer: "Bài",
  blocks: svgs.map((svg) => ({ t: "figure", svg, w: 40, h: 20, alt: "" })),
});

test("each drawing is rasterised once, and what fails is logged without failing the export", async () => {
  const { shell, rasterizeSvgs } = exportDesktop();
  const core = testCore({ shell });
  const logged = vi.spyOn(core.diag, "record").mockImplementation(() => {});
  expect(await figurePngLookup(core, "exam", [withFigures()])).toBeUndefined();

  rasterizeSvgs.mockResolvedValueOnce([Uint8Array.of(1), new Uint8Array()]).mockRejectedValueOnce(new Error("late"));
  const pngOf = await figurePngLookup(core, "exam", [withFigures("a", "b"), withFigures("a")]);
  expect([pngOf?.("a"), pngOf?.("b")]).toEqual([Uint8Array.of(1), undefined]);
  expect(await figurePngLookup(core, "lesson", [withFigures("a")])).toBeUndefined();

  expect(rasterizeSvgs.mock.calls.map(([figures]) => figures.length)).toEqual([2, 1]);
  expect(logged.mock.calls).toMatchObject([[{ code: "FIGURE_NOT_DRAWN" }], [{ area: "lesson", step: "figure-png" }]]);
});
