/*
 * Draws a page with nothing but its heading, which a script can focus though Tab passes it by.
 */
import { focusIfIdle } from "../shell/focus.ts";
import { screenLabels } from "../texts/labels.ts";

export const UsageScreen = () => (
  <div className="lx-page">
    <h1 ref={focusIfIdle} tabIndex={-1}>
      {screenLabels.usage}
    </h1>
  </div>
);
