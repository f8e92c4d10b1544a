import "./SlashMenu.css";
import { type KeyboardEvent, type RefObject, useEffect, useEffectEvent, useId } from "react";
import { SLASH_SKILL_GROUP_LABELS, SLASH_SKILL_GROUPS } from "#core/assistant/tools.ts";
import { classes } from "../../kit/classes.ts";
import { assistantTexts } from "../../texts/assistant-texts.ts";
import { type SlashRow, skillDotClass } from "./skills.ts";

export const enabledSlashButtons = (menu: HTMLElement | null) => [
  ...(menu?.querySelectorAll<HTMLElement>("button:enabled") ?? []),
];

/** The assistant's skills. The cursor stays in the composer, where typing narrows the list and Enter takes the first. */
export function SlashMenu({
  ref,
  placement,
  items,
  lockReason,
  onRun,
  onClose,
  onLeave,
}: {
  ref: RefObject<HTMLFieldSetElement | null>;
  placement: "above" | "below";
  items: SlashRow[];
  lockReason: string | null;
  onRun: (row: SlashRow) => void;
  onClose: () => void;
  /** The focus goes back to the composer. */
  onLeave: () => void;
}) {
  const id = useId();
  const first = items.find(({ disabled }) => !disabled);

  const closeFromOutside = useEffectEvent(({ target }: PointerEvent) => {
    const pressed = target as Element;
    if (!ref.current?.contains(pressed) && !pressed.closest("[data-lx-slash-toggle]")) onClose();
  });
  useEffect(() => {
    const listener = (event: PointerEvent) => closeFromOutside(event);
    document.addEventListener("pointerdown", listener, true);
    return () => document.removeEventListener("pointerdown", listener, true);
  }, []);

  function handleKey(event: KeyboardEvent) {
    const buttons = enabledSlashButtons(ref.current);
    const index = buttons.indexOf(event.target as HTMLElement);
    if (event.key === "ArrowDown") buttons[index + 1]?.focus();
    else if (event.key === "ArrowUp" && index > 0) buttons[index - 1]!.focus();
    else if (event.key === "ArrowUp" || event.key === "Escape") onLeave();
    else return;
    if (event.key === "Escape") onClose();
    event.preventDefault();
  }

  const rowView = (row: SlashRow) => {
    const { name, title, description } = row.skill;
    return (
      <button
        key={name}
        type="button"
        className={classes("lx-as-slash__item", row === first && "lx-as-slash__item--first")}
        aria-label={`/${name} ${title}`}
        aria-describedby={`${id}-${name}`}
        disabled={row.disabled}
        onClick={() => onRun(row)}
      >
        <span className={skillDotClass(row.skill)} />
        <span className="lx-as-slash__name">/{name}</span>
        <span className="lx-as-slash__label">{title}</span>
        <span id={`${id}-${name}`} className="lx-as-slash__about ui-cut">
          {description}
        </span>
      </button>
    );
  };

  return (
    <fieldset
      ref={ref}
      aria-label="Skill"
      className={`lx-as-slash lx-as-slash--${placement} lx-as-slash--at`}
      onKeyDown={handleKey}
    >
      <p className="lx-as-slash__title">Skill</p>
      {lockReason && <p className="lx-as-slash__note">{lockReason}</p>}
      {items.length === 0 && <p className="lx-as-slash__note">{assistantTexts.noSkill}</p>}
      {SLASH_SKILL_GROUPS.map((group) => {
        const rows = items.filter(({ skill }) => skill.group === group);
        return (
          rows.length > 0 && (
            <fieldset key={group}>
              <legend>{SLASH_SKILL_GROUP_LABELS[group]}</legend>
              {rows.map(rowView)}
            </fieldset>
          )
        );
      })}
    </fieldset>
  );
}
