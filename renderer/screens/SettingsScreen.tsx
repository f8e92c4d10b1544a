/*
 * Shows the settings: a heading that a script can focus though Tab passes it by, and the section
 * on updates.
 */
import { focusIfIdle } from "../shell/focus.ts";
import { UpdateSection } from "../shell/update/UpdateDialog.tsx";
import { screenLabels } from "../texts/labels.ts";

export const SettingsScreen = () => (
  <div className="lx-page">
    <h1 ref={focusIfIdle} tabIndex={-1}>
      {screenLabels.settings}
    </h1>
    <UpdateSection />
  </div>
);
