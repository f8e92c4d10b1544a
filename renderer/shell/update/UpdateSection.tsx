/*
 * Shows the installed version as a settings row, with the state of the updater below it and the
 * next possible step as a button beside it. `useUpdater` supplies the state, the text of a failure
 * and `run`, to which the buttons pass the name of a step. The status alone decides which buttons
 * and which progress are drawn; the component keeps no state itself.
 */
import "./UpdateSection.css";
import { Banner } from "../../kit/Banner.tsx";
import { Button } from "../../kit/Button.tsx";
import { classes } from "../../kit/classes.ts";
import { SettingsGroup, SettingsRow } from "../../kit/Settings.tsx";
import { updateTexts } from "../../texts/update-texts.ts";
import { useSession } from "../session.ts";
import { UpdateProgress } from "./UpdateProgress.tsx";
import { UpdateStatusText } from "./update-status.ts";
import { useUpdater } from "./use-updater.ts";

/** The installed version, in the settings, and the way to a newer one. */
export function UpdateSection() {
  // Its version fills the row's name until the updater's state is there.
  const session = useSession();
  const { state, failure, run } = useUpdater();
  const status = state?.status;
  // Called as a plain function, so its result can be tested: without a text the whole description
  // is left out, the progress with it. As the call depends on `state`, the function must not use
  // hooks.
  const text = state && UpdateStatusText(state);

  // With "available", the download button stands next to the check; with "downloaded", the install
  // button takes the check's place. Without an enabled updater there are no buttons and no tip,
  // but a failure is still shown below the row.
  return (
    <SettingsGroup title={updateTexts.title}>
      <SettingsRow
        name={updateTexts.current(state?.appVersion ?? session.appVersion)}
        tip={state?.enabled ? updateTexts.tip : undefined}
        description={
          text && (
            <>
              {/* Every percent read aloud would drown everything else. */}
              <div
                className={classes(status === "error" && "lx-update__error")}
                aria-live={status === "downloading" ? "off" : "polite"}
              >
                {text}
              </div>
              {status === "downloading" && <UpdateProgress percent={state!.percent} />}
            </>
          )
        }
        control={
          state?.enabled && (
            <div className="lx-update__steps">
              {status === "available" && (
                <Button size="sm" leftIcon="download" onClick={() => run("downloadUpdate")}>
                  {updateTexts.download}
                </Button>
              )}
              {status === "downloaded" ? (
                <Button size="sm" leftIcon="refresh" onClick={() => run("installUpdate")}>
                  {updateTexts.install}
                </Button>
              ) : (
                <Button
                  variant="secondary"
                  size="sm"
                  leftIcon="refresh"
                  busy={status === "checking" || status === "downloading"}
                  onClick={() => run("checkForUpdate")}
                >
                  {updateTexts.check}
                </Button>
              )}
            </div>
          )
        }
      />
      {failure && <Banner tone="error">{failure}</Banner>}
    </SettingsGroup>
  );
}
