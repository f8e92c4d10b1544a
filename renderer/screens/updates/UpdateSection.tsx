import "./UpdateSection.css";
import { useLayoutEffect, useRef } from "react";
import { Banner } from "../../kit/Banner.tsx";
import { Button } from "../../kit/Button.tsx";
import { classes } from "../../kit/classes.ts";
import { SettingsGroup, SettingsRow } from "../../kit/Settings.tsx";
import { focusIfIdle } from "../../shell/focus.ts";
import { useSession } from "../../shell/session.ts";
import { updateTexts } from "../../texts/update-texts.ts";
import { UpdateProgress } from "./UpdateProgress.tsx";
import { UpdateStatusText } from "./update-status.ts";
import { useUpdater } from "./use-updater.ts";

/** The installed version, in the settings, and the way to a newer one. */
export function UpdateSection() {
  const session = useSession();
  const { state, failure, run } = useUpdater();
  const status = state?.status;
  const text = state && UpdateStatusText(state);

  // The button of a step goes away when the step begins: who pressed it stands on the next one then.
  const steps = useRef<HTMLDivElement>(null);
  const pressed = useRef(false);
  // biome-ignore lint/correctness/useExhaustiveDependencies: with the status the buttons change
  useLayoutEffect(() => {
    if (pressed.current) focusIfIdle(steps.current?.querySelector("button") ?? null);
    pressed.current = false;
  }, [status]);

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
            <div
              ref={steps}
              className="lx-update__steps"
              onClickCapture={() => {
                pressed.current = true;
              }}
            >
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
