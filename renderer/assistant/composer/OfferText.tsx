import { nextMathStart } from "#core/artifact/math-spans.ts";
import { lazyScreen } from "../../shell/lazy-screen.tsx";

const Typeset = lazyScreen(async () => (await import("../../document/math.tsx")).textMathView);

/** The words of a chip or a question card. The composer stands on the first screen, which does without the typesetter. */
export const OfferText = ({ text }: { text: string }) => (nextMathStart(text, 0) < 0 ? text : <Typeset text={text} />);
