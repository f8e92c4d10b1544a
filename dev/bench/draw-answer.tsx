/** Runs in the interface's page: streams a long answer into a conversation log, a few words at a time. */
import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";
import { range } from "#core/base/lists.ts";
import { ConversationLog } from "#renderer/assistant/conversation/ConversationLog.tsx";
import { Assistant } from "#renderer/assistant/state/assistant.ts";
import { newLiveCall, reduceStreamEvent } from "#renderer/assistant/state/live-calls.ts";
import { Cell } from "#renderer/assistant/state/state.ts";
import { type AssistantActions, AssistantContext } from "#renderer/assistant/store.ts";
import { fakeAssistantInputs } from "#renderer/testing/assistant.tsx";

/**
 * Feeds a generated text to a mounted conversation log in small deltas and times each tenth of it.
 * A delta goes through `reduceStreamEvent` into the store, which the log reads through its
 * context. The list of ten times lets the caller compare the end of the answer with its start.
 */
const PARAGRAPH_LENGTH = 200;
const DELTA_LENGTH = 20;

/**
 * Pads the opening to 197 characters and adds three, so a paragraph has exactly 200 as long as its
 * opening is shorter than that.
 */
const paragraph = (n: number) =>
  String.raw`**Bài ${n}.** Hàm số $y = \frac{x^2 + ${n}}{x - 1}$ xác định khi mẫu khác không,`
    .padEnd(PARAGRAPH_LENGTH - 3, " nên học sinh cần đặt điều kiện")
    .concat(".\n\n");

/** Answers how many milliseconds each tenth took to draw and lay out. */
export function drawAnswer(paragraphs: number) {
  const text = range(paragraphs).map(paragraph).join("");
  const store = Cell({ ...Assistant(fakeAssistantInputs).read(), live: newLiveCall("bench-call", 1) });
  const place = document.body.appendChild(document.createElement("div"));
  Object.assign(place.style, { position: "fixed", inset: "0", width: "400px", display: "flex" });
  const root = createRoot(place);
  flushSync(() =>
    root.render(
      <AssistantContext value={{ read: store.get, subscribe: store.subscribe }}>
        <ConversationLog actions={{} as AssistantActions} surface="panel" />
      </AssistantContext>,
    ),
  );

  // For 100 paragraphs this is 2,000 characters, which makes 100 deltas of 20.
  const tenth = text.length / 10;
  const times = range(10).map((part) => {
    const start = performance.now();
    for (let at = part * tenth; at < (part + 1) * tenth; at += DELTA_LENGTH) {
      const live = reduceStreamEvent(store.get().live, { type: "delta", text: text.slice(at, at + DELTA_LENGTH) });
      // `flushSync` makes React draw at once and reading the box forces the layout, so both fall
      // within the measured time.
      flushSync(() => store.set({ live }));
      place.getBoundingClientRect();
    }
    return performance.now() - start;
  });
  root.unmount();
  place.remove();
  return times;
}
