import "./NotForAi.css";
import { classes } from "../../kit/classes.ts";
import { Icon } from "../../kit/icons.tsx";
import { Switch } from "../../kit/Switch.tsx";
import { sourceTexts } from "../../texts/source-texts.ts";

/** On a passage that holds something which the AI does not get. */
export const NotForAiMark = () => (
  <span className="lx-not-for-ai">
    <Icon name="lock" size={14} />
    {sourceTexts.notForAi}
  </span>
);

/** Keeps a section or a block from the AI. */
export const NotForAiSwitch = ({
  name,
  ...state
}: {
  name: string;
  checked: boolean;
  disabled: boolean;
  busy: boolean;
  onChange: (checked: boolean) => void;
}) => (
  <span className={classes("lx-lock", state.checked && "lx-lock--closed")} title={sourceTexts.notForAi}>
    <Icon name={state.checked ? "lock" : "unlock"} size={14} />
    <Switch {...state} label={sourceTexts.notForAiOf(name)} />
  </span>
);
