/** The export step of an exam: the code options, the preview, the checks, and the PDF or Word file. */
import { canonicalJson } from "#core/artifact/fingerprint.ts";
import { CodedError } from "#core/base/coded-error.ts";
import type {
  ExamExportDocument,
  ExamExportOutcome,
  ExamExportPart,
  ExamExportView,
  ExportCheck,
} from "#core/exam/export.ts";
import { examLayout, exportDocuments, exportParts } from "#core/exam/layout.ts";
import type { ExamCodeOptions } from "#core/exam/setup.ts";
import { defaultCodeOptions } from "#core/exam/shuffle.ts";
import { examExportFileName, examShortTitle } from "#core/exam/titles.ts";
import { recordFileExport } from "#data/artifact/audit.ts";
import {
  readExamExportOptions,
  writeExamExportedWith,
  writeExamExportOptions,
} from "#data/artifact/exam-export-options.ts";
import { blockingExportCheck, examExportChecks } from "#render/exam/checks.ts";
import { documentsFor, examDocuments, examPartDocument } from "#render/exam/print-set.ts";
import type { VersionRef } from "../artifact/versions.ts";
import { figurePngLookup } from "../export/figure-pngs.ts";
import { writeDocx } from "../export/office-files.ts";
import { printCacheDir } from "../export/print-cache.ts";
import { type ExportContext, saveExport } from "../export/save-export.ts";
import { auditActor } from "../host/app-core.ts";
import { wrapCommands } from "../host/command-host.ts";
import { type ExamService, examInvalid, type LoadedExam } from "./service.ts";

/**
 * Naming just these three methods shows that exporting reads exams and never edits them through
 * the service.
 */
type Exams = Pick<ExamService, "load" | "gates" | "exportState">;

/** The draft mark goes with any doubt about the version; the school's name is printed on clean exports too. */
function exportWatermark(exams: Exams, loaded: LoadedExam) {
  // A name made of spaces trims to an empty string and becomes null, so no school mark is asked
  // for.
  const { clean, reasons } = exams.exportState(loaded, exams.gates(loaded));
  return { watermark: { draft: !clean, school: loaded.model.setup.header.truong.trim() || null }, reasons };
}

/**
 * Gathers what the export step needs around prepare, which pairs a loaded version with its code
 * options for the view, the preview and the file alike. The view remembers its last checks between
 * calls; the file export runs them anew.
 */
export function ExamExporter(context: ExportContext & { exams: Exams }) {
  const { core, assets, exams } = context;
  const { db } = core.store;

  /** The version with the options that shuffle its papers. */
  function prepare({ artifactId, versionId }: VersionRef) {
    const loaded = exams.load(artifactId, versionId);
    // Options are stored for the exam, not for one version, so its versions share them.
    const stored = readExamExportOptions(db(), loaded.project.id, artifactId);
    // The defaults are used without being stored, which is why the view can still report saved as
    // false.
    const options = stored.options ?? defaultCodeOptions(loaded.model.setup);
    return { loaded, stored, options };
  }

  /** The view is read again after every acknowledgement, which changes no paper. */
  let lastChecked: { key: string; checks: ExportCheck[] } | undefined;

  function checksOf({ version, model }: LoadedExam, options: ExamCodeOptions) {
    // A new revision or a changed option gives a new key, while an acknowledgement that leaves
    // both alone reuses the checks. One entry is kept, so going back and forth between two
    // versions computes them each time.
    const key = canonicalJson([version.id, version.revision, options]);
    if (lastChecked?.key !== key)
      lastChecked = { key, checks: examExportChecks(model, options, examDocuments(model, options)) };
    return lastChecked.checks;
  }

  function exportView(ref: VersionRef): ExamExportView {
    const { loaded, stored, options } = prepare(ref);
    const layout = examLayout(loaded.model);
    return {
      options,
      saved: stored.options !== null,
      exportedWith: stored.exportedWith,
      layout,
      documents: exportDocuments(layout),
      parts: exportParts(layout, options),
      checks: checksOf(loaded, options),
    };
  }

  // Refusals come first, then the file, then the records. Whatever throws or is called off on the
  // way therefore leaves neither an audit entry nor a note of the options used.
  async function exportFile(
    request: VersionRef & { format: "pdf" | "docx"; document: ExamExportDocument },
  ): Promise<ExamExportOutcome> {
    const { artifactId, versionId, format, document } = request;
    const { loaded, options } = prepare(request);
    const { project, model } = loaded;
    const set = examDocuments(model, options);
    const documents = documentsFor(set, document);
    if (!documents) throw examInvalid("document");
    // The checks run on the very set that is about to be written, not on the remembered result of
    // an earlier view.
    const failedCheck = blockingExportCheck(examExportChecks(model, options, set));
    if (failedCheck) throw new CodedError("EXPORT_FAILED", { field: failedCheck });

    const { watermark, reasons } = exportWatermark(exams, loaded);
    const title = examShortTitle(model.setup);
    // Filled in by produce as a side effect, since saveExport hands back the outcome of the file
    // and not the page counts. It stays undefined for Word.
    let pages: number[] | undefined;
    const file = await saveExport(context, {
      area: "exam",
      format,
      defaultName: examExportFileName({ ...model.setup, at: core.clock(), ext: format, document }),
      // Handed over as a callback, so saveExport decides when the costly work of building the
      // bytes happens.
      async produce() {
        if (format === "docx") {
          return writeDocx({ documents, watermark, title, pngOf: await figurePngLookup(core, "exam", documents) });
        }
        // Loaded here so that a Word export does not load the PDF code.
        const { printDocuments } = await import("../export/pdf.ts");
        const printer = { shell: core.shell, dir: printCacheDir(core.paths) };
        const printed = await printDocuments(printer, documents, { css: assets.printCss(), watermark, title });
        pages = printed.pages;
        return printed.bytes;
      },
    });
    // A save that was called off ends here, before anything is recorded.
    if (!file.saved) return file;

    const marked = { watermark: watermark.draft, reasons };
    // The variant joins the options with the document, so the audit entry tells how many codes
    // were printed and how they were shuffled, as in doc=codes, codes=3.
    const record = { projectId: project.id, versionId, format, ...marked, variant: { ...options, document } };
    recordFileExport(db(), record, auditActor(core, project.level));
    // Storing the options beside the export lets a later view compare them with the current ones.
    writeExamExportedWith(db(), project.id, artifactId, options, core.clock());
    core.emit("exams");
    // Spreading undefined adds nothing, so the pages field is absent from a Word outcome.
    return { ...file, ...marked, document, ...(pages && { pages }) };
  }

  return {
    exportView,
    export: exportFile,
    reveal: context.registry.reveal,

    saveOptions({ options, ...ref }: VersionRef & { options: ExamCodeOptions }) {
      // The version is loaded for its project id, under which the options are stored.
      const { project } = exams.load(ref.artifactId, ref.versionId);
      writeExamExportOptions(db(), project.id, ref.artifactId, options, core.clock());
      core.emit("exams");
      // The reply is a fresh view, so its parts and checks already follow the options just
      // written: going from 2 codes to 3 adds part 103.
      return exportView(ref);
    },

    // Builds a single part and runs no checks, so a version whose export is blocked can still be
    // looked at. The marks come from the same function as in the export.
    preview({ part, ...ref }: VersionRef & { part: ExamExportPart }) {
      const { loaded, options } = prepare(ref);
      const document = examPartDocument(loaded.model, options, part);
      if (!document) throw examInvalid("part");
      return { document, watermark: exportWatermark(exams, loaded).watermark };
    },
  };
}

export const examExportCommands = (exporter: ReturnType<typeof ExamExporter>) =>
  wrapCommands({
    getExamExport: exporter.exportView,
    saveExamExportOptions: exporter.saveOptions,
    previewExam: exporter.preview,
    exportExam: exporter.export,
    revealExport: ({ exportId }) => ({ shown: exporter.reveal(exportId) }),
  });
