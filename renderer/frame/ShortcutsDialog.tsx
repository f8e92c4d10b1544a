/*
 * Shows the keyboard shortcuts as a list of keys and meanings inside a modal. The labels are
 * worked out for the given platform on each render. The dialog holds no open state: the modal's
 * close request and the button both call `onClose`, and the parent unmounts it.
 */
import "./ShortcutsDialog.css";
import { useId } from "react";
import type { Platform } from "#core/app/session.ts";
import { Button } from "../kit/Button.tsx";
import { Modal } from "../kit/Modal.tsx";
import { assistantShortcutLabel, runShortcutLabel } from "../shell/shortcuts.ts";
import { onboardingTexts as texts } from "../texts/onboarding-texts.ts";

export function ShortcutsDialog({ platform, onClose }: { platform: Platform; onClose: () => void }) {
  // Ties the heading to the modal as its accessible name; a generated id cannot clash with another
  // dialog's.
  const titleId = useId();
  const shortcuts = [
    { keys: assistantShortcutLabel(platform), meaning: texts.shortcutAssistant },
    { keys: runShortcutLabel(platform), meaning: texts.shortcutRun },
  ];
  return (
    <Modal labelledBy={titleId} onRequestClose={onClose}>
      <h2 id={titleId} className="ui-dialog__title">
        {texts.shortcuts}
      </h2>
      <dl className="ui-dialog__body lx-onb-keys">
        {shortcuts.map(({ keys, meaning }) => (
          <div key={keys}>
            <dt>
              <kbd>{keys}</kbd>
            </dt>
            <dd>{meaning}</dd>
          </div>
        ))}
      </dl>
      <footer className="ui-dialog__footer">
        <Button onClick={onClose}>{texts.shortcutsClose}</Button>
      </footer>
    </Modal>
  );
}
