/** Has the AI read a teacher's free sentence into the subject, grade and topic of new work. */
import { useRef, useState } from "react";
import { type TeachBrief, TeachWish } from "#core/teach/brief-skill.ts";
import type { TeachKind } from "#core/teach/kinds.ts";
import { briefFailureText, cleanWishText } from "../../assistant/use-wish-rewrite.ts";
import { callCommand } from "../../shell/bridge.ts";
import { teachTexts } from "../../texts/teach-texts.ts";

export type NewTeachKind = TeachKind | "bundle";
/** A sentence and what the AI has read in it. */
export type ResolvedWish = { brief: TeachBrief; wish: string };

const wishBriefUsable = ({ thieu, chuDe, vietLai }: TeachBrief) =>
  !thieu.includes("noi_dung") && chuDe !== "" && vietLai !== "";

/** What the AI had to guess; empty when it guessed nothing. */
const missingScopeText = ({ thieu }: TeachBrief) =>
  [thieu.includes("mon") && "môn", thieu.includes("lop") && "lớp"].filter(Boolean).join(" và ");

export function useTeachWishBrief(kind: NewTeachKind) {
  const [text, setText] = useState("");
  const [busy, setBusy] = useState<"rewrite" | "send" | null>(null);
  const [outcome, setOutcome] = useState<{ notice?: string; failure?: string }>({});
  const [ownWords, setOwnWords] = useState<string | null>(null);
  const read = useRef<(ResolvedWish & { kind: NewTeachKind }) | null>(null);
  const inFlight = useRef(false);
  const wish = cleanWishText(text) ?? "";

  /** Answers a brief that can be worked from; of anything else the teacher is told. */
  async function call(purpose: "rewrite" | "send") {
    if (inFlight.current) return null;
    inFlight.current = true;
    setBusy(purpose);
    setOutcome({});
    const reply = await callCommand("briefTeachWish", { kind, text: wish });
    inFlight.current = false;
    setBusy(null);
    if (reply.ok && wishBriefUsable(reply.data)) return reply.data;
    setOutcome(reply.ok ? { notice: teachTexts.customUnclear } : { failure: briefFailureText(reply) });
    return null;
  }

  function apply(brief: TeachBrief) {
    const rewritten = cleanWishText(brief.vietLai) ?? "";
    const unsure = missingScopeText(brief);
    read.current = { kind, brief, wish: rewritten };
    setOwnWords(ownWords ?? text);
    setText(rewritten);
    setOutcome({
      notice: unsure ? teachTexts.customGuessed(unsure, brief.monTen, brief.lop) : teachTexts.customRewritten,
    });
  }

  function type(text: string) {
    setText(text);
    setOutcome({});
  }

  return {
    text,
    type,
    busy,
    ...outcome,
    ready: TeachWish.safeParse(wish).success,
    canUndo: ownWords !== null && busy === null,
    async rewrite() {
      const brief = await call("rewrite");
      if (brief) apply(brief);
    },
    undo() {
      if (ownWords === null) return;
      type(ownWords);
      setOwnWords(null);
      read.current = null;
    },
    /** Null when the teacher has to look first: at a failure, or at what the AI has guessed. */
    async resolve(): Promise<ResolvedWish | null> {
      if (read.current?.kind === kind && read.current.wish === wish) return read.current;
      const brief = await call("send");
      if (!brief) return null;
      if (missingScopeText(brief)) {
        apply(brief);
        return null;
      }
      read.current = { kind, brief, wish };
      return read.current;
    },
  };
}
export type TeachWishBrief = ReturnType<typeof useTeachWishBrief>;
