/*
 * Shows a file answer as a card with a preview button and a download button, and keeps the result
 * of the last save. The card and the preview dialog share one save function, one busy state and
 * one outcome line, so a save begun in either is reported wherever the user is looking. Saving
 * goes by message id and format: the command gets no file text from here.
 */
import "./AnswerFileCard.css";
import { useState } from "react";
import type { AnswerFileFormat } from "#core/assistant/blocks.ts";
import { Button } from "../../kit/Button.tsx";
import { Icon } from "../../kit/icons.tsx";
import { callCommand } from "../../shell/bridge.ts";
import { lazyScreen } from "../../shell/lazy-screen.tsx";
import { useExport } from "../../shell/use-export.ts";
import { assistantTexts, fileFormatNames } from "../../texts/assistant-texts.ts";
import type { AnswerFile } from "./AnswerFilePreview.tsx";

/**
 * The import sits inside a function, so the preview's code is not loaded along with the card.
 */
const AnswerFilePreview = lazyScreen(async () => (await import("./AnswerFilePreview.tsx")).AnswerFilePreview);

/** An answer that is a file. It can be looked at while it is written, and saved once it is stored. */
export function AnswerFileCard({
  file,
  messageId,
  running,
}: {
  file: AnswerFile;
  /**
   * Undefined while the answer has no stored row, which keeps saving off.
   */
  messageId: number | undefined;
  running: boolean;
}) {
  const [previewing, setPreviewing] = useState(false);
  const [saved, setSaved] = useState<{ fileName: string; exportId: string }>();
  const { busy, error, write, place } = useExport();
  // All three must hold: the answer has stopped running, it has an id, and its text is more than
  // white space.
  const canSave = !running && messageId !== undefined && file.markdown.trim() !== "";

  async function save(format: AnswerFileFormat) {
    // The download buttons are marked with aria-disabled, which still lets clicks through, so this
    // check is what stops them.
    if (!canSave) return;
    const reply = await write(() => callCommand("saveAnswerFile", { messageId, format }));
    // No reply, a failed one or one with saved false all give an empty object here. The names are
    // then undefined and the line about an earlier save stays as it was.
    const { fileName, exportId } = reply?.ok && reply.data.saved ? reply.data : {};
    if (fileName && exportId) setSaved({ fileName, exportId });
  }

  // An error takes precedence over an earlier save, whose line returns once the error is cleared.
  const outcome = error ? (
    <p key="error" className="lx-as-outcome" role="alert">
      {error}
    </p>
  ) : (
    saved && (
      <p className="lx-as-outcome">
        <span className="ui-cut" role="status" title={saved.fileName}>
          Đã lưu {saved.fileName}
        </span>
        <Button variant="ghost" size="sm" onClick={() => callCommand("revealExport", { exportId: saved.exportId })}>
          Mở thư mục
        </Button>
      </p>
    )
  );

  // The outcome is drawn in one place at a time: inside the dialog while previewing, under the
  // card otherwise.
  return (
    <div ref={place} className="lx-as-file">
      <div className="lx-as-file__card">
        <button
          type="button"
          className="lx-as-file__open"
          aria-label={`Xem trước ${file.ten}`}
          onClick={() => setPreviewing(true)}
        >
          <span className="lx-as-file__icon" data-kind={file.loai}>
            <Icon name={file.loai === "xlsx" ? "chart" : "note"} />
          </span>
          <span className="lx-as-file__name">{file.ten}</span>
          <small>
            Tệp {fileFormatNames[file.loai]}
            {running && ` · ${assistantTexts.writing}`}
          </small>
        </button>
        <Button
          variant="secondary"
          size="sm"
          leftIcon="download"
          busy={busy && !previewing}
          aria-disabled={!canSave}
          onClick={() => save(file.loai)}
        >
          Tải xuống
        </Button>
      </div>
      {previewing ? (
        <AnswerFilePreview
          {...{ file, running, canSave, outcome }}
          saving={busy}
          onSave={save}
          onClose={() => setPreviewing(false)}
        />
      ) : (
        outcome
      )}
    </div>
  );
}
