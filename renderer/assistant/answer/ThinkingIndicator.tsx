/** The signs that an answer is on its way: before its first word, and while it is written. */
import "./ThinkingIndicator.css";
import { useEffect, useState } from "react";
import { AiOrb } from "../../kit/AiOrb.tsx";
import { Icon } from "../../kit/icons.tsx";
import { assistantTexts } from "../../texts/assistant-texts.ts";
import type { Ask } from "../state/live-calls.ts";
import { thinkingPhases } from "./rules.ts";

const thinkingStepInterval = 2200;
const SECOND = 1000;

/** The whole seconds since `since`, or since it was first drawn, and the phase that this time falls into. */
function useProgress(since: number | undefined, lastPhase = 0) {
  const [appeared] = useState(Date.now);
  const [, redraw] = useState(0);
  const elapsed = Math.max(0, Date.now() - (since ?? appeared));
  const phase = Math.min(Math.floor(elapsed / thinkingStepInterval), lastPhase);
  useEffect(() => {
    const untilNext = (period: number) => period - (elapsed % period);
    const wait = Math.min(untilNext(SECOND), phase < lastPhase ? untilNext(thinkingStepInterval) : SECOND);
    const timer = setTimeout(() => redraw((count) => count + 1), wait);
    return () => clearTimeout(timer);
  });
  return { seconds: Math.floor(elapsed / SECOND), phase };
}

const Activity = ({ text, seconds }: { text: string; seconds: number }) => (
  <p className="lx-as-activity" aria-hidden="true">
    <AiOrb size="sm" playing />
    <span className="lx-as-activity__text">
      {text}
      <i />
      <i />
      <i />
    </span>
    <time>{assistantTexts.seconds(seconds)}</time>
  </p>
);

export function ThinkingIndicator({ ask }: { ask: Ask | undefined }) {
  const phases = thinkingPhases(ask);
  const { seconds, phase } = useProgress(ask?.at, phases.length - 1);
  return (
    <div className="lx-as-thinking" role="status" aria-live="polite">
      <span className="ui-unseen">Đang trả lời</span>
      <Activity text={phases[phase]!} seconds={seconds} />
      <ol aria-hidden="true">
        {phases.slice(0, phase + 2).map((text, place) => (
          <li key={text} data-state={place < phase ? "done" : place === phase ? "on" : "todo"}>
            <span className="lx-as-thinking__mark">{place < phase && <Icon name="check" size={13} />}</span>
            {text}
          </li>
        ))}
      </ol>
      <span className="lx-as-thinking__bar" />
    </div>
  );
}

export const WritingLine = ({ since }: { since: number | undefined }) => (
  <Activity text={assistantTexts.writing} seconds={useProgress(since).seconds} />
);
