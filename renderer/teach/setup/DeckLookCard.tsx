/** Whose look a deck takes: one of the teacher's PowerPoint templates, or one that the AI makes. */
import "../../kit/ChoiceGroup.css";
import { Fragment, type ReactNode, useEffect, useRef, useState } from "react";
import type { DeckTemplateRow } from "#core/teach/deck-template.ts";
import { Banner } from "../../kit/Banner.tsx";
import { Button } from "../../kit/Button.tsx";
import { Card } from "../../kit/Card.tsx";
import { ConfirmDialog } from "../../kit/ConfirmDialog.tsx";
import { classes } from "../../kit/classes.ts";
import { Infotip } from "../../kit/Infotip.tsx";
import { inPlace } from "../../kit/in-place.tsx";
import { callCommand } from "../../shell/bridge.ts";
import { type ErrorText, useCommandAction } from "../../shell/use-command-action.ts";
import { teachErrorText } from "../../texts/error-messages.ts";
import { teachTexts } from "../../texts/teach-texts.ts";
import type { DeckTemplates } from "./use-deck-templates.ts";

/**
 * One code gets its own wording, for a file without a usable theme; the rest fall through to the
 * shared texts.
 */
const uploadErrorText: ErrorText = (code, details) =>
  code === "DECK_PPTX_NO_THEME" ? teachTexts.lookUploadFailed : teachErrorText(code, details);

export function DeckLookCard({
  chosen,
  templates: { items, labelOf, reload },
  disabled,
  onChange,
}: {
  /**
   * The id of a template, or null for the look that the AI makes.
   */
  chosen: string | null;
  templates: DeckTemplates;
  disabled: boolean;
  onChange: (mauId: string | null) => void;
}) {
  const uploading = useCommandAction(uploadErrorText);
  // The template whose removal awaits confirmation; null keeps the dialog closed.
  const [removing, setRemoving] = useState<DeckTemplateRow | null>(null);

  // An upload takes its time, and the teacher may go on typing in the setup meanwhile.
  const change = useRef(onChange);
  // Has no dependency list on purpose: it runs after every render, so the ref holds the newest
  // handler. An upload that began ten keystrokes ago would otherwise call the handler of its own
  // render, and could put back the setup as it was then.
  useEffect(() => {
    change.current = onChange;
  });

  // Records the choice twice: in this deck's setup, and in the settings as the last look used. The
  // settings call is not awaited, so the choice in the setup doesn't depend on how it ends.
  function choose(mauId: string | null) {
    change.current(mauId);
    callCommand("saveSettings", { deckTemplateLast: mauId });
  }

  async function upload() {
    const reply = await uploading.run(() => callCommand("uploadDeckTemplate", {}));
    // No reply, a failure or a null id all leave the present choice alone. A failure is shown
    // through `uploading.error`; a null id passes without a message.
    if (!reply?.ok || reply.data.id === null) return;
    reload();
    choose(reply.data.id);
  }

  // The dialog closes before the command is sent, so the same removal can't be confirmed twice.
  // The list is loaded again only on success. The deck's choice is left untouched, even if it was
  // this template.
  async function remove({ id }: DeckTemplateRow) {
    setRemoving(null);
    if ((await callCommand("removeDeckTemplate", { id })).ok) reload();
  }

  // One radio for each look. The null id stands for the AI's look, so that option is checked
  // exactly when nothing else is chosen.
  const radio = (id: string | null, label: ReactNode) => (
    <label className={classes("ui-choice", id === chosen && "ui-choice--on", disabled && "ui-choice--disabled")}>
      <input type="radio" name="deck-look" checked={id === chosen} disabled={disabled} onChange={() => choose(id)} />
      {label}
    </label>
  );
  // True when the deck names a template that the list no longer has, such as "t2" among "t1" and
  // "t3", or any id in an empty list. It then gets a radio of its own, since otherwise no option
  // would be checked. Until the items have loaded this is undefined, so a template isn't called
  // removed too early.
  const isRemoved = chosen !== null && items?.every(({ id }) => id !== chosen);

  return (
    <>
      <Card
        title={teachTexts.lookTitle}
        headingLevel={3}
        collapsible
        defaultOpen={false}
        summary={labelOf(chosen)}
        actions={<Infotip text={teachTexts.lookHelp} />}
      >
        <div className="lx-looks" role="radiogroup" aria-label={teachTexts.lookTitle}>
          {radio(null, teachTexts.lookAi)}
          {isRemoved && radio(chosen, teachTexts.lookRemoved)}
          {items?.map((item) => (
            <Fragment key={item.id}>
              {radio(
                item.id,
                <>
                  {item.ten}
                  <span className="lx-looks__swatches" aria-hidden="true">
                    {inPlace(item.mau, (background) => (
                      <span style={{ background }} />
                    ))}
                  </span>
                </>,
              )}
              <Button
                variant="ghost"
                size="sm"
                aria-label={teachTexts.lookRemove(item.ten)}
                disabled={disabled}
                onClick={() => setRemoving(item)}
              >
                Xoá
              </Button>
            </Fragment>
          ))}
        </div>
        <Button
          variant="secondary"
          size="sm"
          leftIcon="plus"
          busy={uploading.busy}
          disabled={disabled}
          onClick={upload}
        >
          {teachTexts.lookUpload}
        </Button>
        {uploading.error && <Banner tone="error">{uploading.error}</Banner>}
      </Card>
      {removing && (
        <ConfirmDialog
          title={teachTexts.lookRemoveTitle(removing.ten)}
          message={teachTexts.lookRemoveBody(removing.dung)}
          confirmLabel={teachTexts.lookRemoveConfirm}
          tone="danger"
          onConfirm={() => remove(removing)}
          onCancel={() => setRemoving(null)}
        />
      )}
    </>
  );
}
