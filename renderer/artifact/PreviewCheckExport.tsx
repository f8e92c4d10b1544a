/*
 * Lays out a bar, the shown part of the work and a list of its parts, and keeps one piece of
 * state: which of the two dialogs is open, if any. Everything else belongs to the parent, which
 * gets each choice of a part through `onPick` and must pass the new `at` back before the page
 * changes. Both dialogs open and close through one function, so that `onClose` hears of a panel
 * that is left.
 */
import "./PreviewCheckExport.css";
import { type ReactNode, useState } from "react";
import { Button } from "../kit/Button.tsx";
import { classes } from "../kit/classes.ts";
import { Dialog } from "../kit/Dialog.tsx";
import { IconButton } from "../kit/IconButton.tsx";
import { bringIntoView } from "../shell/focus.ts";

const previewTexts = {
  region: "Xem trước",
  previous: "Phần trước",
  next: "Phần sau",
  check: "Kiểm tra và duyệt",
  results: "Kết quả kiểm tra",
  out: "Xuất",
  close: "Đóng",
};

type PreviewPanel = "check" | "out";

/** The last step of every editor: the work as it will leave the application, with its checks and its export in dialogs. */
export function PreviewCheckExport({
  variant,
  places,
  placesLabel,
  at,
  onPick,
  name,
  status,
  issues,
  canApprove,
  onClose,
  check,
  out,
  children,
}: {
  variant?: "deck";
  /** What the parts of the work are called; `at` is the index of the one that is shown. */
  places: readonly string[];
  placesLabel: string;
  /**
   * Counted from 0 and shown from 1: index 2 of 5 parts reads "3 / 5".
   */
  at: number;
  onPick: (index: number) => void;
  name: ReactNode;
  status?: ReactNode;
  issues: number;
  canApprove: boolean;
  /**
   * Gets the panel that is being left, also when the other one takes its place. It is not called
   * when the whole component goes away with a panel open.
   */
  onClose?: (panel: PreviewPanel) => void;
  check: ReactNode;
  out: ReactNode;
  children: ReactNode;
}) {
  const [panel, setPanel] = useState<PreviewPanel | null>(null);
  // The same title stands on the button and on its dialog, so the two cannot drift apart when
  // `canApprove` changes.
  const titles = { check: canApprove ? previewTexts.check : previewTexts.results, out: previewTexts.out };

  function open(next: PreviewPanel | null) {
    // `panel` is still the old one here. Opening the panel that is already open tells the parent
    // nothing; going from "check" to null reports "check".
    if (panel && panel !== next) onClose?.(panel);
    setPanel(next);
  }
  const close = () => open(null);

  const turnTo = (index: number) => {
    // At the first part `turnTo(at - 1)` asks for -1, at the last `turnTo(at + 1)` asks for
    // `places.length`; neither exists. The button is then only marked with `aria-disabled`, which
    // keeps it focusable but does not stop clicks by itself, so the handler tests `exists` again.
    const exists = index >= 0 && index < places.length;
    return { "aria-disabled": !exists, onClick: () => exists && onPick(index) };
  };

  // `check` and `out` are mounted only while their dialog is open, so state inside them is lost on
  // closing. The key gives each panel a dialog of its own.
  return (
    <section className={classes("lx-preview", variant && `lx-preview--${variant}`)} aria-label={previewTexts.region}>
      <div className="lx-preview__bar">
        {places.length > 1 && (
          <div className="lx-preview__pager">
            <IconButton icon="chevron-left" label={previewTexts.previous} {...turnTo(at - 1)} />
            <IconButton icon="chevron-right" label={previewTexts.next} {...turnTo(at + 1)} />
            <span>
              {at + 1} / {places.length}
            </span>
          </div>
        )}
        <p className="lx-preview__name ui-cut">{name}</p>
        {status}
        <div className="lx-preview__actions">
          <Button variant={canApprove ? "primary" : "secondary"} size="sm" onClick={() => open("check")}>
            {titles.check} {issues > 0 && <span className="lx-preview__issues">{issues}</span>}
          </Button>
          <Button
            variant={canApprove ? "secondary" : "primary"}
            size="sm"
            leftIcon="download"
            data-tour="exam-export"
            onClick={() => open("out")}
          >
            {titles.out}
          </Button>
        </div>
      </div>
      <div className="lx-preview__body">{children}</div>
      {places.length > 1 && (
        <ol className="lx-preview__places" aria-label={placesLabel}>
          {places.map((place, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a place is its position; two may have the same name
            <li key={index}>
              <button
                ref={index === at ? bringIntoView : undefined}
                type="button"
                aria-current={index === at || undefined}
                onClick={() => onPick(index)}
              >
                {place}
              </button>
            </li>
          ))}
        </ol>
      )}
      {panel && (
        <Dialog
          key={panel}
          title={titles[panel]}
          size={panel === "check" ? "lg" : "md"}
          onClose={close}
          footer={
            <Button variant="secondary" onClick={close}>
              {previewTexts.close}
            </Button>
          }
        >
          {panel === "check" ? check : out}
        </Dialog>
      )}
    </section>
  );
}
