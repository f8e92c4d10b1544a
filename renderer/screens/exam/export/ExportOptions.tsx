/** How many codes are printed and how they differ. A tick is saved at once, a typed number after a pause. */
import "./ExportOptions.css";
import { useEffect, useEffectEvent, useRef, useState } from "react";
import { FIRST_EXAM_CODE, MAX_EXAM_CODES } from "#core/artifact/exam-code.ts";
import type { ExamExportView } from "#core/exam/export.ts";
import type { ExamCodeOptions } from "#core/exam/setup.ts";
import { sameCodeOptions } from "#core/exam/shuffle.ts";
import type { ExamView } from "#core/exam/view.ts";
import { savesOf } from "../../../artifact/saves.ts";
import { Banner } from "../../../kit/Banner.tsx";
import { Checkbox } from "../../../kit/Checkbox.tsx";
import { Infotip } from "../../../kit/Infotip.tsx";
import { Input } from "../../../kit/Input.tsx";
import { callCommand } from "../../../shell/bridge.ts";
import { errorMessage } from "../../../texts/error-messages.ts";
import { codeOptionsSummary } from "../../../texts/exam-labels.ts";
import { examMessages } from "../../../texts/exam-messages.ts";
import { examScreenTexts } from "../../../texts/exam-screen-texts.ts";

/** Milliseconds after the last key. */
const exportOptionsSaveDelay = 600;

const codeCountText = (typed: string) => typed.replace(/\D/g, "").slice(0, 2);
const parseCodeCount = (text: string) => (Number(text) >= 1 && Number(text) <= MAX_EXAM_CODES ? Number(text) : null);

/** Lives with the step and not with its dialog, which may close and open again while the options are on their way. */
export function useExportOptions({ artifact, version }: ExamView, onSaved: (view: ExamExportView) => void) {
  /** Until they are saved or refused; without them the view's options are shown. */
  const [chosen, setChosen] = useState<ExamCodeOptions | null>(null);
  const [error, setError] = useState<string | null>(null);
  const [saving, setSaving] = useState(false);
  const inFlight = useRef(0);

  /** Answers whether they were stored. */
  async function save(options: ExamCodeOptions) {
    setChosen(options);
    setError(null);
    inFlight.current += 1;
    setSaving(true);
    const reply = await savesOf(artifact).send(version, ({ artifactId, versionId }) =>
      callCommand("saveExamExportOptions", { artifactId, versionId, options }),
    );
    inFlight.current -= 1;
    const isLast = inFlight.current === 0;
    if (!reply.ok) setError(errorMessage(reply.code, reply));
    else if (isLast) onSaved(reply.data);
    if (isLast || !reply.ok) setChosen(null);
    if (isLast) setSaving(false);
    return reply.ok;
  }
  return { chosen, error, saving, save };
}

export function ExportOptions({
  view,
  saves: { chosen, error, save },
  onInvalid,
}: {
  view: ExamExportView;
  saves: ReturnType<typeof useExportOptions>;
  onInvalid: (invalid: boolean) => void;
}) {
  const [typed, setTyped] = useState<string | null>(null);
  const options = chosen ?? view.options;
  const text = typed ?? String(options.soMaDe);
  const count = parseCodeCount(text);

  async function choose(next: ExamCodeOptions) {
    if (sameCodeOptions(next, options) || (await save(next))) return;
    setTyped(null);
    onInvalid(false);
  }

  function saveTyped() {
    if (typed === null || count === null) return;
    setTyped(null);
    choose({ ...options, soMaDe: count });
  }
  const saveLater = useEffectEvent(saveTyped);
  useEffect(() => {
    if (typed === null) return;
    const timer = setTimeout(() => saveLater(), exportOptionsSaveDelay);
    return () => clearTimeout(timer);
  }, [typed]);
  useEffect(() => () => saveLater(), []);

  return (
    <section className="lx-export__options" aria-label="Bộ đề">
      <h3>Bộ đề</h3>
      <div className="lx-export__count">
        <Input
          label="Số mã đề"
          inputMode="numeric"
          error={count === null}
          hint={count === null && examMessages.codesRange}
          value={text}
          onBlur={saveTyped}
          onChange={({ target }) => {
            const digits = codeCountText(target.value);
            setTyped(digits);
            onInvalid(parseCodeCount(digits) === null);
          }}
        />
        {count !== null && <Infotip text={examScreenTexts.codesHint(FIRST_EXAM_CODE + count - 1)} />}
      </div>
      <div className="lx-export__shuffles">
        <div>
          <Checkbox
            label="Xáo trộn câu hỏi"
            checked={options.xaoCau}
            onChange={({ target }) => choose({ ...options, xaoCau: target.checked })}
          />
          <Infotip text={examScreenTexts.shuffleQuestionsHint} />
        </div>
        <Checkbox
          label="Xáo trộn đáp án"
          checked={options.xaoDapAn}
          onChange={({ target }) => choose({ ...options, xaoDapAn: target.checked })}
        />
      </div>
      {view.exportedWith && !sameCodeOptions(view.exportedWith, options) && (
        <Banner tone="warning">{examMessages.exportedOther(codeOptionsSummary(view.exportedWith))}</Banner>
      )}
      {error && <Banner tone="error">{error}</Banner>}
    </section>
  );
}
