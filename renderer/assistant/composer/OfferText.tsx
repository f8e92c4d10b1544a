/** Short texts around the assistant that may hold a formula. The typesetter is loaded with the first that does. */
import { nextMathStart } from "#core/artifact/math-spans.ts";
import { lazyScreen } from "../../shell/lazy-screen.tsx";

const Typeset = lazyScreen(async () => (await import("../../artifact/math.tsx")).textMathView);

/** The words of a chip or a question card. The composer stands on the first screen, which does without the typesetter. */
export const OfferText = ({ text }: { text: string }) => (nextMathStart(text, 0) < 0 ? text : <Typeset text={text} />);

/** A chip or a card may have written TeX into a question; the dollars of a pasted spreadsheet formula stay as they are. */
export const holdsTex = (question: string) => /[\\^]/.test(question);

/** A conversation and a report are named after a question. */
export const TitleText = ({ text }: { text: string }) =>
  holdsTex(text) ? <Typeset text={text} className="lx-ex-text--title" /> : text;
