import "./UpdateDialog.css";
import { type ReactNode, useEffect, useId, useRef, useState } from "react";
import { Banner } from "../../kit/Banner.tsx";
import { Button } from "../../kit/Button.tsx";
import { Icon } from "../../kit/icons.tsx";
import { Modal } from "../../kit/Modal.tsx";
import { callCommand } from "../../shell/bridge.ts";
import { repeatGuard } from "../../shell/key-guards.ts";
import { updateDialogTexts as texts, updateTexts } from "../../texts/update-texts.ts";
import { UpdateIllustration } from "./UpdateIllustration.tsx";
import { UpdateProgress } from "./UpdateProgress.tsx";
import { type HiddenUpdate, type UpdateDialogPanel, UpdateStatusText, updateDialogState } from "./update-status.ts";
import { useUpdater } from "./use-updater.ts";
import { useWriting } from "./use-writing.ts";

/**
 * Looks for a new version once at the start, offers it, follows its download and offers to start again. Stays mounted
 * for the whole run; `paused` keeps it out of sight.
 */
export function UpdateDialog({ paused = false }: { paused?: boolean }) {
  const id = useId();
  const { state, failure, run } = useUpdater();
  const [hidden, setHidden] = useState<HiddenUpdate>(null);
  const [acted, setActed] = useState(false);
  /** After a failure the state no longer tells which version it was. */
  const [known, setKnown] = useState("");
  if (state?.version && state.version !== known) setKnown(state.version);

  const checked = useRef(false);
  useEffect(() => {
    if (!state || checked.current) return;
    checked.current = true;
    // How it goes on, and whether it failed, arrives with the state.
    if (state.enabled && state.status === "idle") callCommand("checkForUpdate", {});
    // The teacher's step was taken in the last run: the installation at its end has failed, or what it installed.
    if (state.failure === "install" || state.failure === "start") setActed(true);
  }, [state]);

  const writing = useWriting();
  const panel = state?.enabled ? updateDialogState(state, hidden, acted) : null;
  if (!state || !panel || paused || writing) return null;

  const version = state.version ?? known;
  const hide = () => setHidden(panel === "downloading" ? "downloading" : "all");
  const act = (step: "downloadUpdate" | "installUpdate") => {
    setActed(true);
    run(step);
  };
  const retry = () => {
    // Who sent the failed download away wants to see how this one goes.
    setHidden(null);
    run("checkForUpdate");
  };
  const messages: Record<UpdateDialogPanel, string> = {
    available: `${texts.lead} ${texts.using(state.appVersion)}`,
    downloading: texts.downloadingLead,
    downloaded: texts.downloadedLead,
    failed: updateTexts.failed[state.failure ?? "download"],
  };
  const later = (label: string) => (
    <Button variant="secondary" onClick={hide}>
      {label}
    </Button>
  );
  const buttons: Record<UpdateDialogPanel, ReactNode> = {
    available: (
      <>
        {later(texts.later)}
        {/* It may appear under a key that is held down for something else. */}
        <Button autoFocus leftIcon="download" onKeyDown={repeatGuard} onClick={() => act("downloadUpdate")}>
          {texts.now}
        </Button>
      </>
    ),
    downloading: later(texts.keepWorking),
    downloaded: (
      <>
        {later(texts.later)}
        <Button leftIcon="refresh" onClick={() => act("installUpdate")}>
          {updateTexts.install}
        </Button>
      </>
    ),
    failed: (
      <>
        {later(texts.close)}
        <Button leftIcon="refresh" onClick={retry}>
          {texts.retry}
        </Button>
      </>
    ),
  };

  return (
    <Modal labelledBy={`${id}-title`} describedBy={`${id}-message`} onRequestClose={hide}>
      <div className="lx-update__picture">
        <UpdateIllustration gradientId={`${id}-sparkle`} />
        <div className="lx-update__badge">
          <Icon name="sparkle" size={14} />
          {texts.badge} {version}
        </div>
      </div>
      <h2 id={`${id}-title`} className="ui-dialog__title">
        {version ? texts.title(version) : updateTexts.current(state.appVersion)}
      </h2>
      <p id={`${id}-message`} className="ui-dialog__message">
        {messages[panel]}
      </p>
      {panel === "downloading" && (
        <div className="lx-update__download">
          <UpdateProgress percent={state.percent} />
          <p>{UpdateStatusText(state)}</p>
        </div>
      )}
      {failure && <Banner tone="error">{failure}</Banner>}
      <footer key={panel} className="ui-dialog__footer">
        {buttons[panel]}
      </footer>
    </Modal>
  );
}
