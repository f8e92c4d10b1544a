/** Saves a lesson plan as a PDF or Word file, and a deck as a PDF or PowerPoint file. */
import type { Watermark } from "#core/artifact/print-document.ts";
import { CodedError } from "#core/base/coded-error.ts";
import { teachExportFileName, teachTitle } from "#core/teach/setup-rules.ts";
import { recordFileExport } from "#data/artifact/audit.ts";
import { findArtifact } from "#data/artifact/records.ts";
import { lessonPlanDocument } from "#render/lesson-plan.ts";
import { invalidArtifact, type VersionRef } from "../artifact/versions.ts";
import { figurePngLookup } from "../export/figure-pngs.ts";
import { writeLessonDocx } from "../export/office-files.ts";
import { printCacheDir } from "../export/print-cache.ts";
import { type ExportContext, saveExport } from "../export/save-export.ts";
import { auditActor } from "../host/app-core.ts";
import { wrapCommands } from "../host/command-host.ts";
import type { DeckService } from "./deck/service.ts";
import type { LessonService } from "./lesson/service.ts";
import { deckExportBytes } from "./slides/export-bytes.ts";
import { templateLookFor } from "./templates/look.ts";
import type { DeckTemplates } from "./templates/service.ts";

/**
 * All three formats share one type, so a lesson can be asked for as pptx and a deck as docx. The
 * two prepare functions refuse those pairs.
 */
type ExportRequest = VersionRef & { format: "pdf" | "docx" | "pptx" };

/**
 * The whole object is handed on to `saveExport` as its context, which is why it extends
 * `ExportContext`.
 */
interface ExporterNeeds extends ExportContext {
  lessons: LessonService;
  decks: DeckService;
  templates: DeckTemplates;
}

export function TeachExporter(needs: ExporterNeeds) {
  const { core, assets, lessons, decks, templates } = needs;
  const cacheDir = printCacheDir(core.paths);
  // Built once and used for all deck exports. The look is resolved from the setup of the deck
  // being exported, so no template is fixed here.
  const deckFiles = deckExportBytes({
    shell: core.shell,
    assets: assets.deckAssets,
    cacheDir,
    templateOf: ({ setup }) => templateLookFor(templates, setup),
  });

  function prepareLesson({ artifactId, versionId, format }: ExportRequest) {
    if (format === "pptx") throw invalidArtifact("lesson", "format");
    const loaded = lessons.load(artifactId, versionId);
    // Nothing is rendered until this is called: preparing only loads the plan and judges its
    // gates. The watermark is known by then, since it depends on the state returned beside this
    // function.
    async function bytes(watermark: Watermark) {
      const document = lessonPlanDocument(loaded.model);
      const title = teachTitle("lesson", loaded.model.setup);
      if (format === "docx")
        return writeLessonDocx({
          document,
          watermark,
          title,
          pngOf: await figurePngLookup(core, "lesson", [document]),
        });
      // The PDF code is loaded only when a PDF is asked for; a Word export has returned by now.
      const { printToPdfStable } = await import("../export/pdf.ts");
      const printer = { shell: core.shell, dir: cacheDir };
      return printToPdfStable(printer, document, { css: assets.printCss(), watermark, title });
    }
    return { loaded, state: lessons.exportState(loaded, lessons.gates(loaded)), bytes };
  }

  function prepareDeck({ artifactId, versionId, format }: ExportRequest) {
    if (format === "docx") throw invalidArtifact("deck", "format");
    const loaded = decks.load(artifactId, versionId);
    // Stops an empty deck before `saveExport` is reached, so there is no file and no audit record.
    if (loaded.model.slides.length === 0) throw new CodedError("EXPORT_FAILED");
    const bytes = (watermark: Watermark) => deckFiles.bytes(loaded.model, format, watermark);
    return { loaded, state: decks.exportState(loaded, decks.gates(loaded)), bytes };
  }

  return {
    async export(request: ExportRequest) {
      const { format } = request;
      // The kind comes from the stored record, not from the caller. An unknown id gives undefined
      // and ends in the same error as an artifact of another kind.
      const kind = findArtifact(core.store.db(), request.artifactId)?.kind;
      if (kind !== "lesson" && kind !== "deck") throw new CodedError("ARTIFACT_NOT_FOUND");
      const { loaded, state, bytes } = kind === "lesson" ? prepareLesson(request) : prepareDeck(request);
      const { project, version, model } = loaded;

      const file = await saveExport(needs, {
        area: kind,
        format,
        defaultName: teachExportFileName({ ...model.setup, kind, at: core.clock(), ext: format }),
        // The file is marked as a draft exactly when the export state is not clean.
        produce: () => bytes({ draft: !state.clean, school: null }),
      });
      // Must come before the audit record: an export that saved no file leaves no trace there.
      if (!file.saved) return file;

      // One object feeds both the audit record and the answer, so the two cannot disagree about
      // the watermark or its reasons.
      const marked = { watermark: !state.clean, reasons: state.reasons };
      const record = { projectId: project.id, versionId: version.id, format, ...marked };
      recordFileExport(core.store.db(), record, auditActor(core, project.level));
      return { ...file, ...marked };
    },
  };
}

export const exportTeachCommands = ({ exporter }: { exporter: ReturnType<typeof TeachExporter> }) =>
  wrapCommands({ exportTeach: exporter.export });
