/** Formulas, alone and within a text. Typesetting is the dear part of a screen: it is done once for each formula shown. */
import "katex/dist/katex.min.css";
import "./math.css";
import { memo } from "react";
import { splitTextMath } from "#core/artifact/math-spans.ts";
import { fitFormula } from "#render/fit-formula.ts";
import { TEX_OPTIONS, typesetInText } from "#render/typeset.ts";
import { classes } from "../kit/classes.ts";
import { inPlace } from "../kit/in-place.tsx";
import { artifactTexts } from "../texts/artifact-texts.ts";

/** The MathML is what a screen reader speaks. */
const SCREEN_OPTIONS = { ...TEX_OPTIONS, output: "htmlAndMathml" } as const;

function formulaHtml(tex: string, display: boolean) {
  try {
    return typesetInText(tex, display, SCREEN_OPTIONS);
  } catch {
    // The teacher is shown the source, to correct it.
    return null;
  }
}

type Formula = { tex: string; display?: boolean };

const MathSpan = memo(({ tex, display = false }: Formula) => {
  const html = formulaHtml(tex, display);
  const fence = display ? "$$" : "$";
  if (html === null)
    return (
      <span className="lx-ex-tex-error" title={artifactTexts.mathError}>
        {fence + tex + fence}
      </span>
    );
  // biome-ignore lint/security/noDangerouslySetInnerHtml: the typesetter escapes its input and trusts no command
  return <span className="lx-ex-math" data-tex={fence + tex + fence} dangerouslySetInnerHTML={{ __html: html }} />;
});

export const mathSpanView = ({ tex, display }: Formula) => <MathSpan tex={tex} display={display} />;

const lines = (text: string) =>
  inPlace(text.split("\n"), (line, index) => (
    <>
      {index > 0 && <br />}
      {line}
    </>
  ));

/** In ems: an option on a question's card has about so much. */
const NARROW_ROOM = 15;

/** The typesetter keeps a reaction in one box, which would run over what stands beside it. */
function formulaInText({ tex, display }: Formula) {
  if (display || !tex.includes("\\ce{")) return mathSpanView({ tex, display });
  const pieces = inPlace(fitFormula({ t: "math", tex }, NARROW_ROOM), (piece, index) => (
    <>
      {index > 0 && " "}
      {mathSpanView(piece)}
    </>
  ));
  return (
    <span data-tex={`$${tex}$`}>
      <span>{pieces}</span>
    </span>
  );
}

type MathText = { text: string; className?: string };

const TextMath = memo(({ text, className }: MathText) => (
  <span className={classes("lx-ex-text", className)}>
    {inPlace(splitTextMath(text), (run) => (run.kind === "math" ? formulaInText(run) : lines(run.text)))}
  </span>
));

export const textMathView = ({ text, className }: MathText) => <TextMath text={text} className={className} />;
