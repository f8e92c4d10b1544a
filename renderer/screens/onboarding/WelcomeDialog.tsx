/** The first thing that a teacher sees: what Lessora does, at which levels they work, and the way into the tour. */
import "./WelcomeDialog.css";
import { useId, useState } from "react";
import type { Level } from "#core/base/vocabularies.ts";
import { Button } from "../../kit/Button.tsx";
import { Checkbox } from "../../kit/Checkbox.tsx";
import { Modal } from "../../kit/Modal.tsx";
import { Tile } from "../../kit/Tile.tsx";
import { defaultProfiles } from "../../shell/onboarding.ts";
import { onboardingTexts as texts, userLevels } from "../../texts/onboarding-texts.ts";

export type WelcomeMode = "first" | "whats_new" | "replay";
/** `profiles` is null when the teacher left them as they are. */
export type WelcomeChoice = { profiles: Level[] | null; sample: boolean };

/** One for each line of the introduction. */
const INTRO_TILES = [
  { icon: "exam", accent: "brand" },
  { icon: "assistant", accent: "teal" },
  { icon: "chart", accent: "coral" },
] as const;

/**
 * Kept outside the component so that its identity stays the same. React calls a ref callback again
 * whenever it gets a new function, and one written inline would pull the focus back to the heading
 * at each tick of a box. On unmount it gets null.
 */
const takeFocus = (heading: HTMLElement | null) => heading?.focus();

export function WelcomeDialog({
  mode,
  profiles,
  hasSample,
  busy,
  onStart,
  onLater,
}: {
  mode: WelcomeMode;
  profiles: Level[] | null;
  hasSample: boolean;
  /**
   * True while the choice is being carried out. It locks the inputs and is passed on as the
   * modal's blocking.
   */
  busy: boolean;
  onStart: (choice: WelcomeChoice) => void;
  onLater: (choice: WelcomeChoice) => void;
}) {
  const id = useId();
  // A first welcome asks for the levels at once, as does any other mode when none are stored.
  // Otherwise the current ones stand as text until the teacher asks to change them.
  const [editing, setEditing] = useState(mode === "first" || profiles === null);
  const [chosen, setChosen] = useState(profiles ?? defaultProfiles);
  // Decided once: the box must not vanish while the sample that it asked for is being made.
  const [offerSample] = useState(mode !== "whats_new" && !hasSample);
  // Ticked from the start, which counts only where the box is offered: the choice needs both.
  const [wantsSample, setWantsSample] = useState(true);

  // Filtering userLevels keeps its order, whatever the order of the clicks: ticking the third
  // level and then the first gives the first and the third.
  const chosenLevels = userLevels.filter(({ level }) => chosen.includes(level));
  // Disables both footer buttons. The modal's own close request still goes through, and then the
  // choice carries null, so the empty selection is not handed on.
  const needOne = editing && chosen.length === 0;
  // Built anew in each render, so both buttons and the close request hand over the same current
  // state. In a first welcome the preselected levels count as chosen even if no box was touched;
  // while the editor is closed, profiles is null.
  const choice: WelcomeChoice = {
    profiles: editing && !needOne ? chosenLevels.map(({ level }) => level) : null,
    sample: offerSample && wantsSample,
  };

  return (
    <Modal
      labelledBy={`${id}-title`}
      describedBy={`${id}-intro`}
      blocking={busy}
      onRequestClose={() => onLater(choice)}
    >
      <h2 ref={takeFocus} id={`${id}-title`} className="lx-welcome__title" tabIndex={-1}>
        {mode === "whats_new" ? texts.whatsNewTitle : texts.welcomeTitle}
      </h2>
      <div className="ui-dialog__body">
        <ul id={`${id}-intro`} className="lx-welcome__intro">
          {texts.intro.map((line, at) => (
            <li key={line}>
              <Tile {...INTRO_TILES[at]!} />
              {line}
            </li>
          ))}
        </ul>
        {editing ? (
          <fieldset className="lx-welcome__profiles">
            <legend>{texts.profilesLegend}</legend>
            {userLevels.map(({ level, label }) => (
              <Checkbox
                key={level}
                label={label}
                checked={chosen.includes(level)}
                disabled={busy}
                onChange={({ target }) =>
                  setChosen(target.checked ? [...chosen, level] : chosen.filter((other) => other !== level))
                }
              />
            ))}
            <p role="status">{needOne && texts.profilesNeedOne}</p>
          </fieldset>
        ) : (
          <div className="lx-welcome__now">
            <p>{texts.profilesNow(chosenLevels.map(({ label }) => label).join(", "))}</p>
            <Button variant="ghost" size="sm" disabled={busy} onClick={() => setEditing(true)}>
              {texts.changeProfiles}
            </Button>
          </div>
        )}
        {offerSample && (
          <Checkbox
            className="lx-welcome__sample"
            label={texts.sampleBox}
            checked={wantsSample}
            disabled={busy}
            onChange={({ target }) => setWantsSample(target.checked)}
          />
        )}
      </div>
      <footer className="ui-dialog__footer">
        <Button variant="secondary" disabled={busy || needOne} onClick={() => onLater(choice)}>
          {texts.later}
        </Button>
        <Button busy={busy} disabled={needOne} onClick={() => onStart(choice)}>
          {texts.start}
        </Button>
      </footer>
    </Modal>
  );
}
