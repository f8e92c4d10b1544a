/*
 * Shows a text area for a free description, with a button to rewrite it, an undo and the outcome
 * of the last call. The text, its progress and its messages all live in `brief`, so this only
 * draws them and passes events on.
 */
import "../../assistant/WishRewriteBox.css";
import { MAX_NOTE_LENGTH } from "#core/exam/setup.ts";
import { Banner } from "../../kit/Banner.tsx";
import { Button } from "../../kit/Button.tsx";
import { Textarea } from "../../kit/Textarea.tsx";
import { teachTexts } from "../../texts/teach-texts.ts";
import type { NewTeachKind, TeachWishBrief } from "./use-teach-wish-brief.ts";

/** The new work, described in the teacher's own words. */
export const WishBriefFields = ({
  kind,
  brief,
  busy,
}: {
  kind: NewTeachKind;
  brief: TeachWishBrief;
  /**
   * Set by the parent, apart from `brief.busy`: it locks the text and hides the undo, while
   * `brief.busy` drives the button's busy look and the status line.
   */
  busy: boolean;
}) => (
  <div className="ui-field">
    <Textarea
      label={teachTexts.customLabel}
      placeholder={teachTexts.customPlaceholder(kind)}
      hint={teachTexts.customHelp}
      rows={6}
      maxLength={MAX_NOTE_LENGTH}
      disabled={busy}
      value={brief.text}
      onChange={({ target }) => brief.type(target.value)}
    />
    <div className="lx-rewrite">
      <Button
        variant="secondary"
        size="sm"
        leftIcon="sparkle"
        busy={brief.busy === "rewrite"}
        disabled={!brief.ready}
        aria-disabled={busy}
        onClick={brief.rewrite}
      >
        {teachTexts.customRewrite}
      </Button>
      {brief.canUndo && !busy && (
        <Button variant="ghost" size="sm" onClick={brief.undo}>
          {teachTexts.customUndo}
        </Button>
      )}
      <p role="status">{brief.busy ? teachTexts.customRewriting : brief.notice}</p>
      {brief.failure && <Banner tone="error">{brief.failure}</Banner>}
    </div>
  </div>
);
