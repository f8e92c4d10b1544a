/**
 * The summary of a setup with the button that starts the AI. The working copy of the setup lives here and not in its
 * dialog: what could not be saved when the dialog closed is still there, and a start always follows the last save.
 */
import { useId, useState } from "react";
import { createPortal } from "react-dom";
import { afterSetupSaved, type SaveBase, useSetupAutosave } from "../../artifact/setup-autosave.ts";
import { useRunShortcut } from "../../artifact/use-run-shortcut.ts";
import { useChatSlot } from "../../assistant/store.ts";
import { Banner } from "../../kit/Banner.tsx";
import { Button } from "../../kit/Button.tsx";
import { Dialog } from "../../kit/Dialog.tsx";
import { isJobRunning } from "../../screens/jobs/job-status.ts";
import { WorkConfirmCard } from "../../screens/jobs/WorkCard.tsx";
import { useAiLock } from "../../shell/ai-lock.tsx";
import { callCommand } from "../../shell/bridge.ts";
import { isTypedIntoField, keyGuard } from "../../shell/key-guards.ts";
import { useSession } from "../../shell/session.ts";
import { teachErrorText } from "../../texts/error-messages.ts";
import { teachTexts } from "../../texts/teach-texts.ts";
import { type AnySetup, generationLockReason, hasContent, type TeachView } from "../view.ts";
import { confirmFacts } from "./confirm-facts.ts";
import { isToldByBanner, TeachSetupForm } from "./TeachSetupForm.tsx";
import { useDeckTemplates } from "./use-deck-templates.ts";

/**
 * `regenerate` tells the receiver that the view already had content when the start was asked for.
 */
export type GenerateRequest = SaveBase & { regenerate: boolean };

/**
 * The "again" entry serves both kinds: once there is content, the wording no longer depends on
 * whether it is a lesson or a deck.
 */
const wording = {
  lesson: { note: teachTexts.confirmNoteLesson, confirm: teachTexts.confirmLesson, generate: "Sinh giáo án" },
  deck: { note: teachTexts.confirmNoteDeck, confirm: teachTexts.confirmDeck, generate: "Sinh slide" },
  again: { note: teachTexts.confirmNoteAgain, confirm: teachTexts.confirmAgain, generate: teachTexts.confirmAgain },
};

export function ConfirmGenerateCard({
  view,
  isStarting,
  onGenerate,
}: {
  view: TeachView;
  isStarting: boolean;
  onGenerate: (request: GenerateRequest) => void;
}) {
  const [isEditing, setEditing] = useState(false);
  // Holds the working copy that the card and the dialog share. Only a deck's setup has a "quiz"
  // key, and that key decides which command stores it.
  const autosave = useSetupAutosave<AnySetup>(view, {
    save: (setup, base) =>
      "quiz" in setup
        ? callCommand("saveDeckSetup", { ...base, setup })
        : callCommand("saveLessonSetup", { ...base, setup }),
    errorText: teachErrorText,
  });
  const { setup, error, change, flush } = autosave;
  const regenerate = hasContent(view);
  // Closes the form to changes while the version is read-only or approved, or while a run is
  // starting or under way.
  const locked = view.readOnly || view.version.status === "approved" || isStarting || isJobRunning(view);

  const templates = useDeckTemplates(view.kind === "deck", (mauId) => {
    // A template is filled in only where a deck has no content and its look is still null, so it
    // never replaces a template already chosen. For example, a setup with `mauId` "t1" stays as it
    // is. The flush that follows the change stores it without waiting for further edits.
    if (locked || regenerate || !("mauId" in setup) || setup.mauId !== null) return;
    change({ ...setup, mauId });
    flush();
  });

  // Judged from the working copy as well as the view, so an edit in the dialog can lift or cause
  // the lock before it is stored.
  const lock = generationLockReason(view, setup, useAiLock(teachTexts.offlineGenerate));
  const lockId = useId();
  function generate() {
    // The check is repeated here because the keyboard shortcut calls this function directly and
    // does not pass through the disabled button.
    if (lock || isStarting) return;
    // The start waits for the pending save and passes on the base which that save returns. Taking
    // the base from `view` could name a revision from before the last edit. The dialog closes only
    // at this point, so it stays open while the save is still running.
    afterSetupSaved(view.artifact, (saved) => {
      setEditing(false);
      onGenerate({ ...saved!, regenerate });
    });
  }
  // The predicate picks out held-down keys and keys typed into a field, so that neither counts as
  // a wish to start.
  const shortcut = useRunShortcut(useSession().platform, generate, (key) => key.repeat || isTypedIntoField(key));

  // Used by both the card and the dialog. Each passes the id of the element that shows its own
  // reason, or undefined when there is none to point to.
  const generateButton = (label: string, reasonId: string | undefined) => (
    <Button
      leftIcon="sparkle"
      disabled={lock !== null}
      busy={isStarting}
      aria-describedby={reasonId}
      aria-keyshortcuts={shortcut}
      onKeyDown={keyGuard}
      onClick={generate}
    >
      {label}
    </Button>
  );

  // Serves the dialog's own close and its "done" button alike, so either way stores what is
  // pending. The templates are loaded again because the card names the chosen one.
  function closeSetup() {
    setEditing(false);
    flush();
    templates.reload();
  }

  const words = wording[regenerate ? "again" : view.kind];
  const card = (
    <div className="lx-teach-confirm">
      <WorkConfirmCard
        tone={view.kind}
        title={view.artifact.title}
        note={words.note}
        facts={confirmFacts(view, templates.labelOf(view.kind === "deck" ? view.model.setup.mauId : null))}
        lock={lock}
        lockId={lockId}
        actions={
          <>
            {generateButton(words.confirm, lock ? lockId : undefined)}
            <Button variant="secondary" onKeyDown={keyGuard} onClick={() => setEditing(true)}>
              {teachTexts.confirmEdit}
            </Button>
          </>
        }
      />
      {error && !isEditing && <Banner tone="error">{error}</Banner>}
    </div>
  );

  // With a chat slot the card is drawn there, otherwise in place. Moving between the two mounts
  // the card afresh, but nothing is lost: the setup and `isEditing` belong to this component, and
  // the dialog stays outside the portal.
  const slot = useChatSlot();
  // The card remains on the page behind the dialog, so the dialog's reason needs an id of its own.
  // Where a banner already tells the reason, this is undefined and the dialog doesn't repeat it.
  const dialogLockId = lock && !isToldByBanner(view) ? `${lockId}-dialog` : undefined;
  return (
    <>
      {slot ? createPortal(card, slot) : card}
      {isEditing && (
        <Dialog
          title={teachTexts.setupTitle}
          size="lg"
          onClose={closeSetup}
          footer={
            <>
              <aside className="lx-teach-form__go" aria-label="Sinh bằng AI">
                {generateButton(words.generate, dialogLockId)}
                {dialogLockId && <p id={dialogLockId}>{lock}</p>}
              </aside>
              <Button variant="secondary" onClick={closeSetup}>
                {teachTexts.setupDone}
              </Button>
            </>
          }
        >
          <TeachSetupForm view={view} autosave={autosave} templates={templates} locked={locked} />
        </Dialog>
      )}
    </>
  );
}
