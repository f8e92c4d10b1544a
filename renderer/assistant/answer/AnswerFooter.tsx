/*
 * Closes an answer with a line on how it ended and the buttons its content allows. The plain text
 * drawn from the blocks and facts decides on copying and reporting: when it is empty, both buttons
 * are absent. Saving as research depends on the kinds of block instead.
 */
import "./AnswerFooter.css";
import { useEffect, useState } from "react";
import type { MessageBlock, MessageView } from "#core/assistant/conversation.ts";
import type { CommandInput } from "#core/commands.ts";
import { classes } from "../../kit/classes.ts";
import { IconButton } from "../../kit/IconButton.tsx";
import { callCommand } from "../../shell/bridge.ts";
import type { LiveCall } from "../state/live-calls.ts";
import { DisplayReportButton } from "./DisplayReport.tsx";
import { answerFooterLine, answerPlainText, type Facts } from "./rules.ts";
import { SaveResearchButton } from "./SaveResearchButton.tsx";

/** Where a conversation is shown: beside a document, or on a page of its own. */
export type Surface = CommandInput<"previewDisplayReport">["surface"];

/** How a stored answer ended, and the ways to hand it on. */
export function AnswerFooter({
  message,
  live,
  blocks,
  facts,
  surface,
}: {
  message: MessageView;
  live: LiveCall | null;
  blocks: readonly MessageBlock[];
  facts: Facts;
  surface: Surface;
}) {
  const line = answerFooterLine(message, live, blocks);
  const text = answerPlainText(blocks, facts);
  // Used for the research button, which needs a section and is left out when the answer holds a
  // "tep" block.
  const has = (wanted: MessageBlock["kind"]) => blocks.some(({ kind }) => kind === wanted);
  // An answer that was stopped doesn't get the failed style, even if it carries an error code.
  const hasFailed = !message.stopped && message.errorCode !== null;
  return (
    <footer className="lx-as-answer__foot">
      {line && <p className={classes("lx-as-answer__end", hasFailed && "lx-as-answer__end--failed")}>{line}</p>}
      {text && <CopyButton text={text} />}
      {text && <DisplayReportButton messageId={message.id} surface={surface} />}
      {has("section") && !has("tep") && <SaveResearchButton message={message} />}
    </footer>
  );
}

/**
 * In milliseconds.
 */
const COPIED_SHOWN_MS = 1500;

function CopyButton({ text }: { text: string }) {
  const [copied, setCopied] = useState(false);
  // Turns the check mark back into the copy icon. Leaving early clears the timer, and a second
  // successful copy meanwhile doesn't restart it, since copied is already true.
  useEffect(() => {
    if (!copied) return;
    const timer = setTimeout(() => setCopied(false), COPIED_SHOWN_MS);
    return () => clearTimeout(timer);
  }, [copied]);
  return (
    <IconButton
      icon={copied ? "check" : "copy"}
      label="Sao chép câu trả lời"
      onClick={async () => setCopied((await callCommand("copyText", { text })).ok)}
    />
  );
}
