import "./AnswerKindPicker.css";
import { ASSISTANT_MODE_LABELS, type AssistantMode } from "#core/assistant/mode.ts";
import { Icon } from "../../kit/icons.tsx";
import { Menu } from "../../kit/Menu.tsx";
import { modeDotClass, offeredModes } from "./skills.ts";

const modeView = (mode: AssistantMode) => (
  <>
    <span className={modeDotClass(mode)} />
    <span className="ui-cut">{ASSISTANT_MODE_LABELS[mode]}</span>
  </>
);

export const AnswerKindPicker = ({ kieu, onPick }: { kieu: AssistantMode; onPick: (mode: AssistantMode) => void }) => (
  <div className="lx-as-kieu">
    <Menu
      accessibleLabel={`Kiểu trả lời: ${ASSISTANT_MODE_LABELS[kieu]}`}
      listLabel="Kiểu trả lời"
      label={
        <>
          {modeView(kieu)}
          <Icon name="chevron-down" size={14} />
        </>
      }
      items={offeredModes.map((mode) => ({
        id: mode,
        checked: mode === kieu,
        label: (
          <>
            {modeView(mode)}
            {mode === kieu && <Icon name="check" size={16} />}
          </>
        ),
        onSelect: () => onPick(mode),
      }))}
    />
  </div>
);
