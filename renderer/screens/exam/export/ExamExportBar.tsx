/** Writes one set of the exam's documents to a file. */

import { useId, useState } from "react";
import type { ExamExportDocument, ExamExportPart, ExamExportView } from "#core/exam/export.ts";
import type { ExamView } from "#core/exam/view.ts";
import { WatermarkReasons } from "../../../artifact/checks.tsx";
import { savesOf } from "../../../artifact/saves.ts";
import { Banner } from "../../../kit/Banner.tsx";
import { Button } from "../../../kit/Button.tsx";
import { Segmented } from "../../../kit/Segmented.tsx";
import { callCommand } from "../../../shell/bridge.ts";
import { repeatGuard } from "../../../shell/key-guards.ts";
import { useExport } from "../../../shell/use-export.ts";
import { artifactTexts } from "../../../texts/artifact-texts.ts";
import { examExportDocumentLabels, examPartLabel } from "../../../texts/exam-labels.ts";
import { examScreenTexts } from "../../../texts/exam-screen-texts.ts";

const formats = [
  { format: "pdf", label: "Xuất PDF", variant: "primary" },
  { format: "docx", label: "Xuất DOCX", variant: "secondary" },
] as const;
type Format = (typeof formats)[number]["format"];

const waitingTexts = { saving: examScreenTexts.savingOptions, invalid: examScreenTexts.optionsInvalid };

/** Mã 101: 2 trang; Mã 102: 2 trang */
function exportPagesText({ parts }: ExamExportView, document: ExamExportDocument, pages: number[]) {
  const codes = parts.filter((part) => typeof part === "number");
  const inFile: ExamExportPart[] =
    document === "codes" ? codes : document === "combined" ? [...codes, "appendix"] : [document];
  return inFile.map((part, index) => `${examPartLabel(part)}: ${pages[index] ?? 0} trang`).join("; ");
}

export function ExamExportBar({
  exam,
  view,
  waiting,
}: {
  exam: ExamView;
  view: ExamExportView;
  /** What the export options are doing that an export has to wait for. */
  waiting: keyof typeof waitingTexts | null;
}) {
  const [chosen, setChosen] = useState<ExamExportDocument>("codes");
  const document = view.documents.includes(chosen) ? chosen : view.documents[0]!;
  const [lastFormat, setLastFormat] = useState<Format>();
  const [result, setResult] = useState<{ exportId: string; text: string } | null>(null);
  const { busy, error, write, place } = useExport();
  const waitingId = useId();

  async function exportAs(format: Format) {
    setLastFormat(format);
    setResult(null);
    const reply = await write(async () => {
      const { artifactId, versionId } = await savesOf(exam.artifact).settled(exam.version);
      return callCommand("exportExam", { artifactId, versionId, format, document });
    });
    if (!reply?.ok || !reply.data.saved) return;
    const { exportId, fileName, pages } = reply.data;
    const pagesText = pages ? ` ${examScreenTexts.printedPages(exportPagesText(view, document, pages))}` : "";
    setResult({ exportId, text: artifactTexts.saved(fileName) + pagesText });
  }

  return (
    <div ref={place} className="lx-export-bar">
      <WatermarkReasons state={exam.export} />
      <Segmented
        label="Tài liệu xuất"
        value={document}
        options={view.documents.map((value) => ({ value, label: examExportDocumentLabels[value] }))}
        onChange={setChosen}
      />
      <div className="lx-export-bar__buttons">
        {formats.map(({ format, label, variant }) => (
          <Button
            key={format}
            variant={variant}
            leftIcon="download"
            busy={busy && lastFormat === format}
            aria-disabled={busy || waiting !== null}
            aria-describedby={waiting ? waitingId : undefined}
            onKeyDown={repeatGuard}
            onClick={() => exportAs(format)}
          >
            {label}
          </Button>
        ))}
        {result && (
          <Button
            variant="ghost"
            leftIcon="folder"
            onClick={() => callCommand("revealExport", { exportId: result.exportId })}
          >
            Mở thư mục
          </Button>
        )}
        {waiting && <p id={waitingId}>{waitingTexts[waiting]}</p>}
      </div>
      <p role="status">{busy ? artifactTexts.exporting : result?.text}</p>
      {error && <Banner tone="error">{error}</Banner>}
    </div>
  );
}
