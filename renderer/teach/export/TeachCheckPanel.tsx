/** What stands between a version and its approval, and the button that approves it. */
import { useState } from "react";
import type { TeachGateNote, TeachGateViolation } from "#core/teach/gates.ts";
import { AckButton, ApproveButton, useAckFocus, ViolationList } from "../../artifact/approval.tsx";
import { GateTable, SampleNote, VersionCard } from "../../artifact/checks.tsx";
import { savesOf } from "../../artifact/saves.ts";
import { Banner } from "../../kit/Banner.tsx";
import { Button } from "../../kit/Button.tsx";
import { isJobRunning } from "../../screens/jobs/job-status.ts";
import { callCommand } from "../../shell/bridge.ts";
import { useCommandAction } from "../../shell/use-command-action.ts";
import { artifactTexts } from "../../texts/artifact-texts.ts";
import { teachErrorText } from "../../texts/error-messages.ts";
import { teachGateNames } from "../../texts/teach-labels.ts";
import { teachViolationSummary, teachViolationText } from "../../texts/teach-violations.ts";
import { isSample, jobLock, type TeachView } from "../view.ts";

/**
 * Pairs each kind of view with its own two commands. `as const` keeps the names as literal types,
 * so `callCommand` receives an exact command name and not just any string.
 */
const commands = {
  lesson: { ack: "ackLessonWarning", approve: "approveLesson" },
  deck: { ack: "ackDeckWarning", approve: "approveDeck" },
} as const;

/**
 * The `Record` type demands a text for each note code, so a code added to `TeachGateNote` fails to
 * compile until it has its text here.
 */
const gateNoteTexts: Record<TeachGateNote, string> = {
  html_renderer: artifactTexts.gateNoteHtml,
  no_yccd: artifactTexts.topicNoYccd,
};

export function TeachCheckPanel({
  view,
  onOpen,
}: {
  view: TeachView;
  onOpen: (violation: TeachGateViolation) => void;
}) {
  const { kind, artifact, version, gates } = view;
  const { panel, notePress } = useAckFocus(view);
  const { busy, error, run } = useCommandAction(teachErrorText);
  // `busy` is one flag for the whole panel, so this key tells which button was pressed. With
  // warnings A and B open, a press on A shows A as busy, while B only waits.
  const [lastKey, setLastKey] = useState<string>();

  // The fingerprint is sent along with the key, so the command names the violation as it was drawn
  // here and not the key alone. A violation without a fingerprint sends nothing.
  async function acknowledge({ key, fingerprint }: TeachGateViolation) {
    if (!fingerprint) return;
    await run(() => {
      notePress();
      setLastKey(key);
      // The ids in the command are the ones that `send` hands to the callback. Reading them from
      // `version` here would bypass that step; approving goes the same way.
      return savesOf(artifact).send(version, ({ artifactId, versionId }) =>
        callCommand(commands[kind].ack, { artifactId, versionId, key, fingerprint }),
      );
    });
  }

  // Draws the buttons of one violation. The acknowledge button needs all of these at once: a
  // violation that can be acknowledged and has not been, a view that can be edited, and a version
  // that is still a draft.
  function actions(violation: TeachGateViolation) {
    const { key, activity, slide, ackable, acked } = violation;
    // A lesson is placed by activity and a deck by slide: activity 2 gives the button "Mở hoạt
    // động 2". A violation that names no place gets no such button.
    const place = kind === "lesson" ? activity && `hoạt động ${activity}` : slide && `slide ${slide}`;
    return (
      <>
        {place && (
          <Button variant="ghost" size="sm" onClick={() => onOpen(violation)}>
            Mở {place}
          </Button>
        )}
        {ackable && !acked && !view.readOnly && version.status === "draft" && (
          <AckButton
            busy={busy && lastKey === key}
            waiting={busy || isJobRunning(view)}
            onClick={() => acknowledge(violation)}
          />
        )}
      </>
    );
  }

  return (
    <section ref={panel} className="lx-check" tabIndex={-1}>
      <VersionCard version={version} stamp={view.stamp} />
      <AiContentNote view={view} />
      {error && <Banner tone="error">{error}</Banner>}
      {teachViolationSummary(view).map((line) => (
        <p key={line} className="lx-check__note">
          {line}
        </p>
      ))}
      {gates.violations.length > 0 && (
        <ViolationList
          violations={gates.violations}
          text={(each) => teachViolationText(view, each)}
          actions={actions}
        />
      )}
      <ApproveButton
        view={view}
        jobLock={jobLock(view)}
        errorText={teachErrorText}
        approve={() => savesOf(artifact).send(version, (base) => callCommand(commands[kind].approve, base))}
      />
      <GateTable
        rows={gates.rows.map((row) => ({
          ...row,
          name: teachGateNames[row.code],
          note: row.note && gateNoteTexts[row.note],
        }))}
      />
    </section>
  );
}

/** Every text here was first the AI's, also where the version that it filled is still called the setup's. */
const AiContentNote = ({ view }: { view: TeachView }) =>
  isSample(view) ? (
    <SampleNote />
  ) : (
    <Banner tone="info" live={false}>
      {artifactTexts.aiNote}
    </Banner>
  );
