/** Text of a source document, with its formulas typeset. */
import { lazy, Suspense } from "react";

const TextWithMath = lazy(async () => ({ default: (await import("../../artifact/math.tsx")).textMathView }));

/** The equations of Office files are read as TeX. In any other file a dollar sign is just that. */
export const isReadWithTex = (fileKind: string | undefined) => fileKind === "docx" || fileKind === "pptx";

export const SourceText = ({ text, hasFormulas }: { text: string; hasFormulas: boolean }) =>
  hasFormulas && text.includes("$") ? (
    <Suspense fallback={text}>
      <TextWithMath text={text} />
    </Suspense>
  ) : (
    text
  );
