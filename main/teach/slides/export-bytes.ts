/** A deck as the bytes of a PDF or a PowerPoint file. Both come from the deck's own page, run in a hidden window. */
import type { Watermark } from "#core/artifact/print-document.ts";
import { CodedError } from "#core/base/coded-error.ts";
import { sizeClassForGrade } from "#core/teach/deck-look.ts";
import type { DeckModel } from "#core/teach/deck-model.ts";
import type { DeckTemplateLook } from "#core/teach/deck-template.ts";
import { teachTitle } from "#core/teach/setup-rules.ts";
import { withPageFile } from "../../export/page-file.ts";
import type { PptxInput } from "../../export/pptx/package.ts";
import type { ShellServices } from "../../host/shell-services.ts";
import { type DeckAssetSource, deckPage } from "./page.ts";

interface ExportNeeds {
  shell: Pick<ShellServices, "printToPdf" | "captureSlides">;
  assets: DeckAssetSource;
  /** The print cache. */
  cacheDir: string;
  templateOf(model: DeckModel): DeckTemplateLook | null;
}

export function deckExportBytes({ shell, assets, cacheDir, templateOf }: ExportNeeds) {
  /** There are more pages than slides where quizzes get a page with their answers. */
  async function print(file: string, slideCount: number, title: string) {
    // A reader shows the page's title above the file.
    const { pdf, pages } = await shell.printToPdf(file, {
      ready: `document.title = ${JSON.stringify(title)}, LX.ready`,
    });
    const { pdfPageCount } = await import("../../export/pdf.ts");
    const printed = await pdfPageCount(pdf);
    if (pages !== printed || printed < slideCount) throw new CodedError("EXPORT_FAILED");
    return pdf;
  }

  async function photograph(file: string, deck: Omit<PptxInput, "images" | "texts">) {
    const { images, texts } = await shell.captureSlides(file, deck.notes.length);
    if (images.length !== deck.notes.length) throw new CodedError("EXPORT_FAILED");
    const { deckToPptx } = await import("../../export/pptx/package.ts");
    return deckToPptx({ ...deck, images, texts });
  }

  return {
    async bytes(model: DeckModel, format: "pdf" | "pptx", { draft }: Pick<Watermark, "draft">) {
      const { slides, setup, giaoDien: look } = model;
      if (slides.length === 0) throw new CodedError("EXPORT_FAILED");
      const template = templateOf(model);
      const mode = format === "pdf" ? "in" : "chup";
      const scale = sizeClassForGrade(setup.lop);
      const page = await deckPage(assets, { slides, look, template, scale, mode, start: 0, watermark: draft });
      return withPageFile(cacheDir, "deck-", page, (file) => {
        const title = teachTitle("deck", setup);
        if (format === "pdf") return print(file, slides.length, title);
        const notes = slides.map(({ ghiChu }) => ghiChu);
        const phong = (template ?? look)?.phong ?? null;
        return photograph(file, { notes, title, draft, phong });
      });
    },
  };
}
