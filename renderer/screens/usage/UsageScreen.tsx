import { focusIfIdle } from "../../shell/focus.ts";
import { screenLabels } from "../../texts/labels.ts";
import { UsagePanel } from "./UsagePanel.tsx";

export const UsageScreen = () => (
  <div className="lx-page lx-stack">
    <h1 ref={focusIfIdle} tabIndex={-1}>
      {screenLabels.usage}
    </h1>
    <UsagePanel screenContext />
  </div>
);
