/** Has the AI say a teacher's request more clearly, and keeps the teacher's own words to come back to. */

import { useEffect, useRef, useState } from "react";
import type { ErrorReply } from "#core/base/errors.ts";
import { truncateText } from "#core/base/plain-text.ts";
import { MAX_NOTE_LENGTH } from "#core/exam/setup.ts";
import { type TeachBriefKind, TeachWish } from "#core/teach/brief-skill.ts";
import { callCommand } from "../shell/bridge.ts";
import { teachErrorText } from "../texts/error-messages.ts";
import { teachTexts } from "../texts/teach-texts.ts";

/** Without control characters and within what a request may hold; none when nothing readable is left. */
export const cleanWishText = (text: string | undefined) =>
  truncateText((text ?? "").replace(/[\0-\x08\x0b-\x1f]/g, " ").trim(), MAX_NOTE_LENGTH).trim() || undefined;

export const briefFailureText = (refusal: ErrorReply) =>
  refusal.code === "CONTRACT_MISMATCH" ? teachTexts.customMismatch : teachErrorText(refusal.code, refusal);

export function useWishRewrite(kind: TeachBriefKind, text: string, setText: (text: string) => void) {
  const [busy, setBusy] = useState(false);
  const [ownWords, setOwnWords] = useState<string | null>(null);
  /** Shown only while the field still holds the text that it is `about`. */
  const [outcome, setOutcome] = useState<{ about: string; notice?: string; failure?: string } | null>(null);
  if (text === "" && ownWords !== null) setOwnWords(null);

  // The answer comes seconds later, to a form that has been drawn many times since, or has closed.
  const field = useRef<{ text: string; setText: typeof setText } | null>(null);
  useEffect(() => {
    field.current = { text, setText };
    return () => {
      field.current = null;
    };
  });

  async function run() {
    if (busy) return;
    setBusy(true);
    setOutcome(null);
    const reply = await callCommand("briefTeachWish", { kind, text: text.trim() });
    setBusy(false);
    if (field.current?.text !== text) return;
    if (!reply.ok) return setOutcome({ about: text, failure: briefFailureText(reply) });
    const rewritten = cleanWishText(reply.data.vietLai);
    if (!rewritten) return setOutcome({ about: text, notice: teachTexts.rewriteUnclear });
    setOwnWords(ownWords ?? text);
    field.current.setText(rewritten);
    setOutcome({ about: rewritten, notice: teachTexts.rewriteDone });
  }

  function undo() {
    if (ownWords !== null) setText(ownWords);
    setOwnWords(null);
    setOutcome(null);
  }

  const { notice, failure } = outcome?.about === text ? outcome : {};
  return {
    busy,
    notice,
    failure,
    canUndo: ownWords !== null && !busy,
    ready: TeachWish.safeParse(text.trim()).success,
    run,
    undo,
  };
}
export type WishRewrite = ReturnType<typeof useWishRewrite>;
