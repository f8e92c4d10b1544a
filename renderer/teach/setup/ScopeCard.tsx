import { lessonSubjectName } from "#core/teach/setup.ts";
import { textMathView } from "../../artifact/math.tsx";
import { Card } from "../../kit/Card.tsx";
import { Infotip } from "../../kit/Infotip.tsx";
import { Pill } from "../../kit/Pill.tsx";
import { artifactTexts } from "../../texts/artifact-texts.ts";
import { teachCheckTexts } from "../../texts/teach-check-texts.ts";
import { teachTexts } from "../../texts/teach-texts.ts";
import { scopeText, type TeachView } from "../view.ts";

export const PrefilledMark = () => <span className="lx-teach-form__mark">{teachTexts.prefilledMark}</span>;

/** What was chosen when the work was created, and cannot be changed. */
export function ScopeCard({ view: { kind, model, stamp } }: { view: TeachView }) {
  const { setup, prefilled } = model;
  const { chuDe, tuyBien } = setup;
  const rows = [
    { field: "mon", label: "Môn", value: lessonSubjectName(setup) },
    { field: "lop", label: "Lớp", value: setup.lop },
    ...(tuyBien ? [] : [{ field: "chuong", label: "Chương", value: setup.chuong.name }]),
    { field: "chuDe", label: "Chủ đề", value: chuDe.name },
  ].map((row) => ({ ...row, marked: prefilled.some((field) => field === row.field) }));

  return (
    <Card
      title="Phạm vi bài dạy"
      headingLevel={3}
      collapsible
      defaultOpen={false}
      summary={scopeText(setup)}
      actions={
        <>
          {rows.some(({ marked }) => marked) && <PrefilledMark />}
          <Pill tone="neutral">{teachTexts.readOnly}</Pill>
        </>
      }
    >
      <dl className="lx-scope__facts">
        {rows.map(({ label, value, marked }) => (
          <div key={label}>
            <dt>{label}</dt>
            <dd>
              {value} {marked && <PrefilledMark />}
            </dd>
          </div>
        ))}
      </dl>
      {tuyBien || chuDe.yccd.length === 0 ? (
        <p className="lx-teach-form__note">{tuyBien ? teachTexts.customScope : artifactTexts.topicNoYccd}</p>
      ) : (
        <ol className="lx-scope__outcomes" aria-label="YCCĐ của chủ đề">
          {chuDe.yccd.map(({ ma, text }) => (
            <li key={ma}>
              <code>{ma}</code> <span>{textMathView({ text })}</span>
            </li>
          ))}
        </ol>
      )}
      <p className="lx-teach-form__note">
        {teachTexts.duration} {!tuyBien && <Infotip text={teachCheckTexts[`${kind}Slice`](chuDe.name)} />}
        {stamp[0] && ` · ${stamp[0].code} ${stamp[0].version}`}
      </p>
    </Card>
  );
}
