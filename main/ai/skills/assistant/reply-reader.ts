/**
 * Reads the assistant's answer while it arrives. The model writes lines: one that begins with "::" is a directive and
 * stands for a block, every other is prose. Prose is passed on at once, a directive when its line is complete. What
 * the grammar does not allow is dropped and counted; no text makes the reader fail.
 */
import { ANSWER_MAX_BLOCKS, type AssistantBlock } from "#core/assistant/blocks.ts";
import type { ChatInput } from "#core/assistant/input.ts";
import { appendStreamEvent } from "#core/assistant/merge.ts";
import type { ReplyEvent } from "#core/assistant/stream.ts";
import { sum } from "#core/base/lists.ts";
import type { ReplyReader } from "../skill-spec.ts";
import { DirectiveJudge, isExtra, modeDirectives } from "./directives.ts";

const DIRECTIVE_MARK = "::";
/** In code points. A drawing needs room for its SVG text. */
const LINE_LIMIT = 4000;
const FIGURE_LINE_LIMIT = 30_000;

type Line =
  /** What it will be is still open: it is empty, or one colon. */
  | { is: "start"; head: string }
  /** `blanks` are the leading ones; null once the line has shown a character. */
  | { is: "prose"; blanks: string | null }
  | { is: "directive"; text: string; length: number };

export function createReplyReader(input: ChatInput): ReplyReader {
  const judge = DirectiveJudge(input);
  const lineLimit = input.kieu && modeDirectives[input.kieu] === "hinh" ? FIGURE_LINE_LIMIT : LINE_LIMIT;
  const answer = Answer();
  let line: Line = { is: "start", head: "" };

  function read(character: string) {
    if (line.is === "directive") {
      line.length += 1;
      if (line.length <= lineLimit) line.text += character;
    } else if (line.is === "prose") {
      if (line.blanks !== null && (character === " " || character === "\t")) line.blanks += character;
      else {
        answer.write((line.blanks ?? "") + character);
        line.blanks = null;
      }
    } else {
      line.head += character;
      if (line.head === DIRECTIVE_MARK) line = { is: "directive", text: "", length: DIRECTIVE_MARK.length };
      else if (!DIRECTIVE_MARK.startsWith(line.head)) readAsProse(line.head);
    }
  }

  function readAsProse(head: string) {
    line = { is: "prose", blanks: "" };
    for (const character of head) read(character);
  }

  function endLine() {
    if (line.is === "start") readAsProse(line.head);
    if (line.is === "prose") answer.separate(`${line.blanks ?? ""}\n`);
    else if (line.is === "directive") {
      const verdict = line.length > lineLimit ? "directive.long" : judge(line.text);
      const reason = typeof verdict === "string" ? verdict : answer.hold(verdict);
      if (reason && !isExtra(line.text)) answer.drop(reason);
    }
    line = { is: "start", head: "" };
  }

  return {
    push(text) {
      for (const character of text) {
        if (character === "\n") endLine();
        else if (character !== "\r") read(character);
      }
      return answer.takeEvents();
    },
    end() {
      endLine();
      return answer.takeEvents();
    },
    result: answer.result,
    reasons: answer.reasons,
  };
}

/** The blocks so far, within their cap, and the events that lead to them. */
function Answer() {
  let blocks: AssistantBlock[] = [];
  const events: ReplyEvent[] = [];
  const reasons: string[] = [];
  /** The prose since the last block. Its `separator` waits for a next line, so that no text ends in empty lines. */
  let run: { separator: string; dropped: boolean } | undefined;
  /** Prose that is not among the blocks yet. */
  let unsettled = "";

  function settleProse() {
    if (!run || unsettled === "") return;
    blocks = appendStreamEvent(blocks, { type: "delta", text: unsettled }, Infinity);
    const beyondCap = sum(
      blocks.splice(ANSWER_MAX_BLOCKS).map((block) => (block.kind === "text" ? block.text.length : 0)),
    );
    const text = unsettled.slice(0, unsettled.length - beyondCap);
    unsettled = "";
    const last = events.at(-1);
    if (last?.type === "delta") last.text += text;
    else if (text !== "") events.push({ type: "delta", text });
    if (beyondCap > 0) {
      run.dropped = true;
      reasons.push("text.cap");
    }
  }

  function drop(reason: string) {
    settleProse();
    reasons.push(reason);
  }

  return {
    drop,
    write(text: string) {
      if (!run) {
        run = { separator: "", dropped: blocks.length >= ANSWER_MAX_BLOCKS };
        if (run.dropped) drop("text.cap");
      }
      if (!run.dropped) unsettled += run.separator + text;
      run.separator = "";
    },
    separate(text: string) {
      if (run) run.separator += text;
    },
    /** Answers why the block could not be held, if so. */
    hold(block: AssistantBlock) {
      settleProse();
      run = undefined;
      if (blocks.length >= ANSWER_MAX_BLOCKS) return "blocks.cap";
      blocks.push(block);
      events.push({ type: "block", block });
      return undefined;
    },
    takeEvents() {
      settleProse();
      return events.splice(0);
    },
    result: () => ({ blocks: [...blocks], dropped: reasons.length }),
    reasons: () => [...reasons],
  };
}
