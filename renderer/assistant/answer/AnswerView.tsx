/** One answer of the assistant: its blocks, and under them what it is doing or how it ended. */
import "./AnswerView.css";
import { type ReactNode, useState } from "react";
import { answerFileMarkdown } from "#core/assistant/answer-file.ts";
import type { MessageBlock, MessageView } from "#core/assistant/conversation.ts";
import { proseFrom } from "#core/assistant/merge.ts";
import { textMathView } from "../../artifact/math.tsx";
import { Banner } from "../../kit/Banner.tsx";
import { inPlace } from "../../kit/in-place.tsx";
import { LoadingSkeleton } from "../../kit/LoadingSkeleton.tsx";
import { appMessages } from "../../texts/app-messages.ts";
import { CommandCard } from "../cards/CommandCard.tsx";
import { DeckEditCard } from "../cards/DeckEditCard.tsx";
import { WorkBlockView } from "../cards/WorkBlockView.tsx";
import { AnswerTextView } from "../markdown/MarkdownView.tsx";
import { isRunningCall, type LiveCall } from "../state/live-calls.ts";
import { type AssistantActions, useAssistant } from "../store.ts";
import { AnswerFileCard } from "./AnswerFileCard.tsx";
import { AnswerFooter, type Surface } from "./AnswerFooter.tsx";
import { AnswerFigure, AnswerSteps, AskedBack, FactView, Proposal, QuizCard } from "./blocks.tsx";
import { CitedSource } from "./CitedSource.tsx";
import { type Facts, hasContentBlocks, isFileBodyBlock, isStoredAnswerFinal } from "./rules.ts";
import { ThinkingIndicator, WritingLine } from "./ThinkingIndicator.tsx";

export function AnswerView({
  message,
  live,
  facts,
  asked,
  actions,
  surface,
}: {
  /** Null until the answer has a stored row. */
  message: MessageView | null;
  /** The call that writes or wrote this answer, while the store holds it. */
  live: LiveCall | null;
  facts: Facts;
  /** The teacher's wish, for a card to pass on. */
  asked: string | undefined;
  actions: AssistantActions;
  surface: Surface;
}) {
  const markCardRun = useAssistant((store) => store.markCardRun);
  // The id of the cited block whose source is open, or null when none is.
  const [cited, setCited] = useState<string | null>(null);

  // A stored row alone is not enough: until the rules call it final, the blocks come from the live
  // call.
  const isFinal = message !== null && isStoredAnswerFinal(message, live);
  // With neither a final row nor a live call the answer is an empty list, and the code below needs
  // no null checks for it.
  const blocks: readonly MessageBlock[] = (isFinal ? message : live)?.blocks ?? [];
  const running = isRunningCall(live);
  // Worked out from the current blocks on each render, so an open preview follows the writing.
  const file = answerFileMarkdown(blocks);
  // Without a file the index lies past the last block, so the check in blockView hides nothing.
  const fileIndex = file ? blocks.findIndex(({ kind }) => kind === "tep") : blocks.length;

  function blockView(block: MessageBlock, index: number): ReactNode {
    // These blocks are already in the file. With the file block at 2, body blocks from 3 on are
    // dropped here, while other kinds after it still show.
    if (index > fileIndex && isFileBodyBlock(block)) return null;
    switch (block.kind) {
      case "text":
        // Neighbouring text blocks are drawn as one piece by the first of them. With text at 0, 1
        // and 2, block 0 passes its index to proseFrom and the other two return null.
        if (blocks[index - 1]?.kind === "text") return null;
        // Citations can be opened only in a final answer; before that onCite is null.
        return <AnswerTextView text={proseFrom(blocks, index)} onCite={isFinal ? setCited : null} growing={running} />;
      case "section":
        return <h3 className="lx-as-section">{textMathView({ text: block.title })}</h3>;
      case "step":
        // The same scheme as for text: the first step of a run draws the whole list, and the later
        // ones give false, which React leaves blank.
        return blocks[index - 1]?.kind !== "step" && <AnswerSteps steps={stepsFrom(blocks, index)} />;
      case "quiz":
        // The number counts the quizzes up to and including this one, so quizzes at 2 and 5 become
        // 1 and 2 whatever stands between them.
        return (
          <QuizCard quiz={block.quiz} n={blocks.slice(0, index + 1).filter(({ kind }) => kind === "quiz").length} />
        );
      case "hinh":
        return <AnswerFigure figure={block.hinh} running={running} />;
      case "hoi":
        return <AskedBack {...block} />;
      case "fact":
        return <FactView factId={block.factId} text={facts.get(block.factId)} />;
      case "unseen":
        return <p className="lx-as-tier2">{textMathView({ text: block.text })}</p>;
      case "proposal":
        return <Proposal text={block.text} />;
      case "notice":
        return <Banner tone="warning">{appMessages.partDropped}</Banner>;
      case "tep":
        // Only the first file block gets a card; a later one draws nothing.
        return file && index === fileIndex && <AnswerFileCard file={file} messageId={message?.id} running={running} />;
      case "card":
        // A card is known by its position among the blocks, both when its last run is looked up
        // and when a new one is recorded. The index must therefore stay that of the full list.
        // Without a stored message a run is not marked.
        return (
          <CommandCard
            card={block.card}
            ranAt={message?.ran.findLast((run) => run.block === index)?.at}
            actions={actions}
            asked={asked}
            onRan={() => message && markCardRun(message.id, index)}
          />
        );
      case "deck_edit":
        return <DeckEditCard card={block} />;
      case "work":
        return <WorkBlockView block={block} />;
      case "nghe":
      // Both kinds fall through to null: they may stand among the blocks but have no view of their
      // own in the answer.
      case "suggest":
        return null;
    }
  }

  // While running, the thinking indicator and skeleton stand in until there is content, then the
  // writing line takes over. The footer waits for the end of the call and a stored message.
  return (
    <div className="lx-as-answer">
      {inPlace(blocks, blockView)}
      {running && hasContentBlocks(blocks) && <WritingLine since={live?.ask?.at} />}
      {running && !hasContentBlocks(blocks) && (
        <div className="lx-as-typing-block">
          <ThinkingIndicator ask={live?.ask} />
          <LoadingSkeleton kind="answer" />
        </div>
      )}
      {!running && message && <AnswerFooter {...{ message, live, blocks, facts, surface }} />}
      {cited && <CitedSource blockId={cited} onClose={() => setCited(null)} />}
    </div>
  );
}

function stepsFrom(blocks: readonly MessageBlock[], first: number) {
  // Collects the unbroken run that begins at first. For step, step, text, step, starting at 0, it
  // returns two texts; the last step heads a list of its own.
  const steps: string[] = [];
  for (const block of blocks.slice(first)) {
    if (block.kind !== "step") break;
    steps.push(block.text);
  }
  return steps;
}
