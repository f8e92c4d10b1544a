/** Pictures of the figures of a Word file, for the readers that cannot draw an SVG. */
import type { PrintDocument } from "#core/artifact/print-document.ts";
import type { AppCore } from "../host/app-core.ts";

export type FigurePngLookup = (svg: string) => Uint8Array | undefined;

/** Each drawing once, in the size that it first has. */
export function distinctFigures(documents: PrintDocument[]) {
  const figures = documents.flatMap(({ blocks }) => blocks.filter((block) => block.t === "figure"));
  return [...Map.groupBy(figures, ({ svg }) => svg).values()].map(([first]) => ({
    svg: first!.svg,
    w: first!.w,
    h: first!.h,
  }));
}

/** Never fails: a file without these pictures is still right in Word. */
export async function figurePngLookup(
  { shell, diag }: Pick<AppCore, "shell" | "diag">,
  area: "exam" | "lesson",
  documents: PrintDocument[],
): Promise<FigurePngLookup | undefined> {
  const figures = distinctFigures(documents);
  if (figures.length === 0) return undefined;
  try {
    const drawn = await shell.rasterizeSvgs(figures);
    const pngs = new Map<string, Uint8Array>();
    for (const [at, { svg }] of figures.entries()) {
      const png = drawn[at];
      if (png?.length) pngs.set(svg, png);
      else diag.record({ area, step: "figure-png", code: "FIGURE_NOT_DRAWN" });
    }
    return (svg) => pngs.get(svg);
  } catch (error) {
    diag.record({ area, step: "figure-png", error });
    return undefined;
  }
}
