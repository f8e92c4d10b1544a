/** Writes a lesson plan or a deck to a file. */
import { useState } from "react";
import { WatermarkReasons } from "../../artifact/checks.tsx";
import { savesOf } from "../../artifact/saves.ts";
import { Banner } from "../../kit/Banner.tsx";
import { Button } from "../../kit/Button.tsx";
import { callCommand } from "../../shell/bridge.ts";
import { keyGuard } from "../../shell/key-guards.ts";
import { useExport } from "../../shell/use-export.ts";
import { artifactTexts } from "../../texts/artifact-texts.ts";
import { teachErrorText } from "../../texts/error-messages.ts";
import type { TeachView } from "../view.ts";

const exportButtonLabels = { pdf: "Xuất PDF", docx: "Xuất DOCX", pptx: "Xuất PPTX" };
type Format = keyof typeof exportButtonLabels;
/**
 * The order matters: the bar gives the first format the primary button. A deck therefore shows PDF
 * as primary and PPTX as secondary.
 */
const formats = { lesson: ["pdf", "docx"], deck: ["pdf", "pptx"] } as const;

/** Lives with the step and not with its dialog: a deck takes a while, and the teacher may close the dialog meanwhile. */
export function useTeachExport({ artifact, version }: TeachView) {
  const { busy, error, write, place } = useExport(teachErrorText);
  // Keeps its value after an export ends. Callers see it as `running`, which is set only while
  // `busy` holds, so there is no need to reset it.
  const [format, setFormat] = useState<Format>();
  const [saved, setSaved] = useState<{ fileName: string; exportId: string } | null>(null);

  async function exportAs(format: Format) {
    // Inside `write` the earlier result is cleared first, so the old file name is not shown beside
    // a new export. The ids are then awaited from `settled`, and only after that is the command
    // sent; taking them straight from `version` would skip that wait.
    const reply = await write(async () => {
      setFormat(format);
      setSaved(null);
      const { artifactId, versionId } = await savesOf(artifact).settled(version);
      return callCommand("exportTeach", { artifactId, versionId, format });
    });
    // An export can end without a file: the reply may be absent, not ok, or have `saved` false.
    // `saved` then stays null, and neither the file name nor the folder button is shown.
    if (reply?.ok && reply.data.saved) setSaved(reply.data);
  }
  return { running: busy ? format : undefined, saved, error, exportAs, place };
}

export const TeachExportBar = ({
  view,
  exporting: { running, saved, error, exportAs, place },
}: {
  /**
   * The view's `kind` chooses the formats on offer, and its `export` state feeds the watermark
   * reasons above the buttons.
   */
  view: TeachView;
  exporting: ReturnType<typeof useTeachExport>;
}) => (
  <div ref={place} className="lx-export-bar">
    <WatermarkReasons state={view.export} />
    <div className="lx-export-bar__buttons">
      {formats[view.kind].map((format, index) => (
        <Button
          key={format}
          variant={index === 0 ? "primary" : "secondary"}
          leftIcon="download"
          busy={running === format}
          aria-disabled={running !== undefined}
          onKeyDown={keyGuard}
          onClick={() => exportAs(format)}
        >
          {exportButtonLabels[format]}
        </Button>
      ))}
      {saved && (
        <Button
          variant="ghost"
          leftIcon="folder"
          onClick={() => callCommand("revealExport", { exportId: saved.exportId })}
        >
          Mở thư mục
        </Button>
      )}
    </div>
    <p role="status">{running ? artifactTexts.exporting : saved && artifactTexts.saved(saved.fileName)}</p>
    {error && <Banner tone="error">{error}</Banner>}
  </div>
);
