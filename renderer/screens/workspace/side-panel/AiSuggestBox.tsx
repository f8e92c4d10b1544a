/** Has the AI write a text for an empty box, or make clearer what the teacher began. Their own text is one click away. */
import { useRef, useState } from "react";
import type { ProjectTextKind } from "#core/assistant/project-space.ts";
import { Banner } from "../../../kit/Banner.tsx";
import { Button } from "../../../kit/Button.tsx";
import { callCommand } from "../../../shell/bridge.ts";
import { errorMessage } from "../../../texts/error-messages.ts";

export function useProjectSuggest(
  projectId: string,
  kind: ProjectTextKind,
  text: string,
  setText: (text: string) => void,
  title?: string,
) {
  const [busy, setBusy] = useState(false);
  const [error, setError] = useState<string | null>(null);
  /** The teacher's text from before the first suggestion that was kept. */
  const [own, setOwn] = useState<string | null>(null);
  const latest = useRef(text);
  latest.current = text;

  async function run() {
    if (busy) return;
    setBusy(true);
    setError(null);
    const reply = await callCommand("suggestProjectText", { id: projectId, kind, text, title });
    setBusy(false);
    if (latest.current !== text) return;
    if (!reply.ok) return setError(errorMessage(reply.code, reply));
    setOwn((held) => held ?? text);
    setText(reply.data.text);
  }

  function undo() {
    if (own !== null) setText(own);
    setOwn(null);
  }

  return { busy, error, canUndo: own !== null && !busy, run, undo };
}

export function AiSuggestBox({ s, empty }: { s: ReturnType<typeof useProjectSuggest>; empty: boolean }) {
  const working = empty ? "AI đang viết gợi ý cho dự án…" : "AI đang chỉnh lại cho rõ ý…";
  return (
    <div className="lx-suggest">
      <Button variant="secondary" size="sm" leftIcon="sparkle" busy={s.busy} onClick={s.run}>
        AI gợi ý
      </Button>
      {s.canUndo && (
        <Button variant="ghost" size="sm" onClick={s.undo}>
          Dùng lại bản của tôi
        </Button>
      )}
      <p role="status">{s.busy ? working : s.canUndo && "Đã thay bằng bản AI gợi ý. Xem lại trước khi lưu."}</p>
      {s.error && <Banner tone="error">{s.error}</Banner>}
    </div>
  );
}
