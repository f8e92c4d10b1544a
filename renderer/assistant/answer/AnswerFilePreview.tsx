/*
 * Lays the markdown of an answer file out as a page inside a dialog, with zoom, a wider frame and
 * a choice of format for saving. The page is rebuilt when the name or the text changes, so it
 * grows while the answer is being written. Zoom, frame width and chosen format are local and start
 * afresh with each opening. Saving itself is left to the parent, which gets the chosen format
 * through onSave and passes back the busy state and the outcome.
 */
import "./AnswerFilePreview.css";
import { type ReactNode, useMemo, useState } from "react";
import { ANSWER_FILE_FORMATS, type AnswerFileFormat } from "#core/assistant/blocks.ts";
import { fileDocument } from "#render/file/layout.ts";
import { NO_WATERMARK } from "#render/markup.ts";
import { documentView } from "../../artifact/document-view.tsx";
import { pageFitZoom, useContainerWidth } from "../../artifact/PageFit.tsx";
import { Button } from "../../kit/Button.tsx";
import { Dialog } from "../../kit/Dialog.tsx";
import { IconButton } from "../../kit/IconButton.tsx";
import { Segmented } from "../../kit/Segmented.tsx";
import { assistantTexts, fileFormatNames } from "../../texts/assistant-texts.ts";

/**
 * The name, ten, serves both as the dialog's title and as an input to the page layout.
 */
export type AnswerFile = { loai: AnswerFileFormat; ten: string; markdown: string };

/** In percent. */
const ZOOM = { least: 30, most: 200, step: 10 };
/**
 * Goes to the next lower multiple of ten, also from an uneven fitted zoom: 87 gives ceil(8.7) - 1
 * = 8, so 80, and 80 gives 70. At 30 the result would be 20 and is held at 30.
 */
const zoomedOut = (zoom: number) => Math.max(ZOOM.least, (Math.ceil(zoom / ZOOM.step) - 1) * ZOOM.step);
/**
 * The mirror image: 87 gives floor(8.7) + 1 = 9, so 90, and 90 gives 100. At 200 it stays at 200.
 */
const zoomedIn = (zoom: number) => Math.min(ZOOM.most, (Math.floor(zoom / ZOOM.step) + 1) * ZOOM.step);

/** The file of an answer as a sheet of paper, from which it can be saved in any of the formats. */
export function AnswerFilePreview({
  file: { loai, ten, markdown },
  running,
  canSave,
  saving,
  outcome,
  onSave,
  onClose,
}: {
  file: AnswerFile;
  running: boolean;
  canSave: boolean;
  saving: boolean;
  outcome: ReactNode;
  onSave: (format: AnswerFileFormat) => void;
  onClose: () => void;
}) {
  // Begins with the file's own format. Choosing another changes what is saved, not the page shown.
  const [format, setFormat] = useState(loai);
  // "fit" is kept as a word and not as a number, so the zoom goes on following the width of the
  // desk. Pressing plus or minus replaces it with a fixed percentage.
  const [chosenZoom, setZoom] = useState<number | "fit">("fit");
  const [isWide, setWide] = useState(false);
  const desk = useContainerWidth();
  const zoom = chosenZoom === "fit" ? pageFitZoom(desk.room) : chosenZoom;
  // Blank text gives false, which leads to the message in place of the page. The memo spares a new
  // layout when only the zoom, format or frame changes.
  const document = useMemo(() => markdown.trim() !== "" && fileDocument(ten, markdown), [ten, markdown]);

  // At a limit the next zoom equals the current one, and the button is marked as disabled; it can
  // still take the focus.
  const zoomButton = (sign: string, label: string, next: number) => (
    <Button variant="ghost" size="sm" aria-label={label} aria-disabled={next === zoom} onClick={() => setZoom(next)}>
      {sign}
    </Button>
  );

  return (
    <Dialog
      title={ten}
      size={isWide ? "xl" : "lg"}
      onClose={onClose}
      footer={
        <>
          <Button variant="secondary" onClick={onClose}>
            Đóng
          </Button>
          <Button leftIcon="download" busy={saving} aria-disabled={!canSave} onClick={() => onSave(format)}>
            Tải xuống
          </Button>
        </>
      }
    >
      <div className="lx-as-preview">
        <div className="lx-as-preview__bar">
          <Segmented
            label="Loại tệp"
            value={format}
            options={ANSWER_FILE_FORMATS.map((value) => ({ value, label: fileFormatNames[value] }))}
            onChange={setFormat}
          />
          {outcome}
          <fieldset className="lx-as-preview__zoom" aria-label="Thu phóng">
            {zoomButton("−", "Thu nhỏ", zoomedOut(zoom))}
            <output>{zoom}%</output>
            {zoomButton("+", "Phóng to", zoomedIn(zoom))}
            <Button variant="ghost" size="sm" aria-pressed={chosenZoom === "fit"} onClick={() => setZoom("fit")}>
              Vừa khung
            </Button>
            <IconButton
              icon={isWide ? "collapse" : "expand"}
              label={isWide ? "Thu gọn khung xem" : "Mở rộng khung xem"}
              onClick={() => setWide(!isWide)}
            />
          </fieldset>
        </div>
        {/* biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls it */}
        <div ref={desk.ref} className="lx-as-preview__desk" tabIndex={0}>
          {document ? (
            <div className={`lx-page-fit lx-zoom-${zoom}`} style={{ zoom: zoom / 100 }}>
              {documentView({ document, watermark: NO_WATERMARK, file: true })}
            </div>
          ) : (
            <p className="lx-as-preview__empty">{running ? assistantTexts.writing : assistantTexts.emptyFile}</p>
          )}
        </div>
      </div>
    </Dialog>
  );
}
