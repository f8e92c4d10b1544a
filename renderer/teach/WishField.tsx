/*
 * Renders a controlled text area for a wish, with a rewrite box under it that works on the same
 * text. The component keeps no copy: typing calls `onChange` directly, and the rewrite hook is
 * handed the same callback, so the parent's `wish` decides what is shown.
 */
import { MAX_NOTE_LENGTH } from "#core/exam/setup.ts";
import { useWishRewrite } from "../assistant/use-wish-rewrite.ts";
import { WishRewriteBox } from "../assistant/WishRewriteBox.tsx";
import { Textarea } from "../kit/Textarea.tsx";
import { teachTexts } from "../texts/teach-texts.ts";

/** What the teacher wants of the work, with the offer to have it said more clearly. */
export function WishField({
  wish,
  hint,
  labelUnseen = false,
  disabled,
  onChange,
}: {
  wish: string;
  hint?: string;
  labelUnseen?: boolean;
  disabled: boolean;
  onChange: (wish: string) => void;
}) {
  // `rewrite.busy` also locks the text area below, so nothing can be typed into a text that is
  // being rewritten.
  const rewrite = useWishRewrite("wish", wish, onChange);
  return (
    <div className="ui-field">
      <Textarea
        label={labelUnseen ? <span className="ui-unseen">{teachTexts.wishLabel}</span> : teachTexts.wishLabel}
        placeholder={teachTexts.wishPlaceholder}
        hint={hint}
        rows={3}
        maxLength={MAX_NOTE_LENGTH}
        disabled={disabled || rewrite.busy}
        value={wish}
        onChange={({ target }) => onChange(target.value)}
      />
      <WishRewriteBox rewrite={rewrite} disabled={disabled} />
    </div>
  );
}
