/** The banners above the composer's box. */
import { useEffect, useState } from "react";
import { Banner } from "../../kit/Banner.tsx";
import { appMessages } from "../../texts/app-messages.ts";
import { waitingText } from "../../texts/assistant-texts.ts";
import { errorMessage } from "../../texts/error-messages.ts";
import type { LiveCall, Waiting } from "../state/live-calls.ts";
import type { AssistantNotice } from "../state/state.ts";
import type { ComposerLock } from "./lock.ts";
import type { AttachNotice } from "./use-attach-file.ts";

export const ComposerNotices = ({
  lock,
  lockId,
  live,
  notice,
  attachNotice,
  rewriteFailure,
}: {
  lock: ComposerLock;
  lockId: string;
  live: LiveCall | null;
  notice: AssistantNotice | null;
  attachNotice: AttachNotice;
  rewriteFailure: string | undefined;
}) => (
  <>
    {lock?.text && (
      <div id={lockId}>
        <Banner tone={lock.tone}>{lock.text}</Banner>
      </div>
    )}
    {live?.waiting && <WaitingBanner key={`${live.callId} ${live.waiting.seconds}`} {...live.waiting} />}
    <p className="ui-unseen" role="status">
      {live?.waiting && waitingText(live.waiting.code, live.waiting.seconds)}
    </p>
    {notice?.kind === "error" && <Banner tone="error">{errorMessage(notice.code, notice)}</Banner>}
    {notice?.kind === "trimmed" && <Banner tone="warning">{trimmedText(notice.kept, notice.passagesDropped)}</Banner>}
    {attachNotice && <Banner tone={attachNotice.tone}>{attachNotice.text}</Banner>}
    {rewriteFailure && <Banner tone="error">{rewriteFailure}</Banner>}
  </>
);

const trimmedText = (kept: number | null, passagesDropped: number) =>
  [kept !== null && appMessages.contextTrimmed(kept), passagesDropped > 0 && appMessages.passagesTrimmed]
    .filter(Boolean)
    .join(" ");

/** Not read aloud: it would be every second. */
const WaitingBanner = ({ code, seconds }: Waiting) => (
  <Banner tone="info" live={false}>
    {waitingText(code, useCountdown(seconds))}
  </Banner>
);

function useCountdown(seconds: number) {
  const [passed, setPassed] = useState(0);
  useEffect(() => {
    const start = Date.now();
    const timer = setInterval(() => setPassed(Math.round((Date.now() - start) / 1000)), 1000);
    return () => clearInterval(timer);
  }, []);
  return Math.max(0, seconds - passed);
}
