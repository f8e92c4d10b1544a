/** One of the four activities of a lesson plan: its minutes, learning outcomes, texts, figures and steps. */
import { Fragment, memo } from "react";
import { sameData } from "#core/artifact/fingerprint.ts";
import { ACTIVITY_NAMES } from "#core/teach/lesson-body.ts";
import {
  ACTIVITY_OUTCOMES_MAX,
  type ActivityFigure,
  LESSON_TEXT_LIMITS,
  type LessonActivity,
  type LessonBody,
  STEP_PRODUCT_MAX,
} from "#core/teach/lesson-model.ts";
import { LESSON_MINUTES, type TeachTopic } from "#core/teach/setup.ts";
import { textMathView } from "../../artifact/math.tsx";
import { questionFigureView } from "../../artifact/question-figure.tsx";
import { Button } from "../../kit/Button.tsx";
import { Checkbox } from "../../kit/Checkbox.tsx";
import { inPlace } from "../../kit/in-place.tsx";
import { Textarea } from "../../kit/Textarea.tsx";
import { artifactTexts } from "../../texts/artifact-texts.ts";
import { teachTexts } from "../../texts/teach-texts.ts";
import { lessonUnitLabels, stepLabel } from "../../texts/teach-violations.ts";
import { CountInput } from "../CountInput.tsx";
import { activityTextFields } from "./plan-fields.ts";

/**
 * An edit is passed as a function from the old body to the new one. The fields can therefore
 * report a change without holding the whole plan, and whoever owns the body decides which state
 * the change is applied to.
 */
export type EditPlan = (change: (body: LessonBody) => LessonBody) => void;

export const EditedMark = () => <span className="lx-edited">{teachTexts.edited}</span>;

/**
 * The keys are the names of a step's two text fields, so the same list draws the column heads, the
 * fields and their limits. A new column belongs here and nowhere else in the table.
 */
const stepColumns = [
  { key: "gvHs", label: "Hoạt động của GV và HS", max: LESSON_TEXT_LIMITS.gvHs },
  { key: "sanPham", label: "Sản phẩm", max: STEP_PRODUCT_MAX },
] as const;

type Activity = {
  /** Counted from 1. */
  k: number;
  activity: LessonActivity;
  yccd: TeachTopic["yccd"];
  /**
   * Units of this activity only, in the form "hd2.phut"; `LessonPlanEditor` has already filtered
   * out those of the others.
   */
  edited: string[];
  disabled: boolean;
  /**
   * Runs parallel to `activity.hinh`: the number at an index belongs to the figure at that same
   * index.
   */
  figureNumbers: number[];
  onChange: EditPlan;
};

/** Drawn again only when what it shows has changed. */
export const ActivityEditor = memo(({ k, activity, yccd, edited, disabled, figureNumbers, onChange }: Activity) => {
  // Swaps this activity into the body that `onChange` supplies. As `k` counts from 1, activity 2
  // goes to index 1. `with` copies the array and leaves the other activities the same objects, but
  // it returns a plain array type, hence the cast back to the type of `hoatDong`.
  const replace = (next: LessonActivity) =>
    onChange((body) => ({ ...body, hoatDong: body.hoatDong.with(k - 1, next) as LessonBody["hoatDong"] }));
  // Starts from the activity of this draw, not from the body that `onChange` supplies. Fields that
  // change together therefore belong in one call: a second call before the next draw would undo
  // the first.
  const change = (fields: Partial<LessonActivity>) => replace({ ...activity, ...fields });
  // Builds the full unit name before looking it up: in activity 2, "phut" becomes "hd2.phut" and
  // the first step "hd2.buoc1". An untouched unit gives false, which React draws as nothing.
  const mark = (unit: string) => edited.includes(`hd${k}.${unit}`) && <EditedMark />;

  // The index counts through all figures of the activity, not just those under one text. The
  // drawing code keeps to this by walking the whole list under each text and showing only the
  // figures whose `o` names that text.
  function removeFigure(index: number) {
    const { hinh = [], ...texts } = activity;
    // When the last figure goes, the `hinh` key goes with it, so no empty list stays behind. Of
    // two figures, removing index 0 leaves a list of one; of one figure, it leaves just the texts.
    replace(hinh.length > 1 ? { ...texts, hinh: hinh.toSpliced(index, 1) } : texts);
  }

  const title = `Hoạt động ${k}: ${ACTIVITY_NAMES[k - 1]}`;
  return (
    <section className="lx-activity" data-activity={k} aria-label={title}>
      <header className="lx-activity__head">
        <h4>{title}</h4>
        <CountInput
          label="Số phút"
          hint={mark("phut")}
          max={LESSON_MINUTES}
          disabled={disabled}
          value={activity.phut}
          onCount={(phut) => change({ phut })}
        />
      </header>
      <fieldset className="lx-activity__outcomes" aria-label="YCCĐ liên kết">
        <legend>YCCĐ liên kết {mark("yccd")}</legend>
        {yccd.length === 0 && <p>{artifactTexts.topicNoYccd}</p>}
        {yccd.map(({ ma, text }) => {
          // At the maximum only the unticked boxes are locked, so a ticked one can still be
          // cleared to make room. A newly ticked code goes to the end, which means that the stored
          // order is the order of ticking and not that of the topic.
          const isTicked = activity.yccd.includes(ma);
          return (
            <Checkbox
              key={ma}
              label={
                <>
                  <code>{ma}</code> {textMathView({ text })}
                </>
              }
              checked={isTicked}
              disabled={disabled || (!isTicked && activity.yccd.length >= ACTIVITY_OUTCOMES_MAX)}
              onChange={() =>
                change({ yccd: isTicked ? activity.yccd.filter((code) => code !== ma) : [...activity.yccd, ma] })
              }
            />
          );
        })}
      </fieldset>
      {activityTextFields.map(({ key, unit }) => (
        <Fragment key={key}>
          <Textarea
            label={lessonUnitLabels[unit]}
            hint={mark(unit)}
            rows={3}
            maxLength={LESSON_TEXT_LIMITS[key]}
            disabled={disabled}
            value={activity[key]}
            onChange={({ target }) => change({ [key]: target.value })}
          />
          {inPlace(
            activity.hinh ?? [],
            (figure, index) =>
              figure.o === key && (
                <PlanFigure
                  key={JSON.stringify(figure)}
                  figure={figure}
                  n={figureNumbers[index]!}
                  onRemove={disabled ? null : () => removeFigure(index)}
                />
              ),
          )}
        </Fragment>
      ))}
      <table className="lx-activity__steps">
        <caption>d) Tổ chức thực hiện</caption>
        <thead>
          <tr>
            <th scope="col" className="ui-unseen">
              Bước
            </th>
            {stepColumns.map(({ label }) => (
              <th key={label} scope="col">
                {label}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {inPlace(activity.toChuc, (step, m) => (
            <tr>
              <th scope="row">
                {stepLabel(m)}
                {mark(`buoc${m + 1}`) && " · "}
                {mark(`buoc${m + 1}`)}
              </th>
              {stepColumns.map(({ key, label, max }) => (
                <td key={key}>
                  <Textarea
                    label={<span className="ui-unseen">{`${stepLabel(m)}, ${label}`}</span>}
                    rows={4}
                    maxLength={max}
                    disabled={disabled}
                    value={step[key]}
                    onChange={({ target }) =>
                      change({
                        toChuc: activity.toChuc.with(m, { ...step, [key]: target.value }) as LessonActivity["toChuc"],
                      })
                    }
                  />
                </td>
              ))}
            </tr>
          ))}
        </tbody>
      </table>
    </section>
  );
}, sameData);

/**
 * `n` is the figure's number as computed for the plan, not its index in the activity. A null
 * `onRemove` leaves out the button, which is how a disabled editor keeps its figures.
 */
const PlanFigure = ({ figure, n, onRemove }: { figure: ActivityFigure; n: number; onRemove: (() => void) | null }) => (
  <figure className="lx-activity__figure">
    {questionFigureView({ figure: figure.hinh })}
    <figcaption>
      <span>
        <b>Hình {n}.</b> {textMathView({ text: figure.chuThich })}
      </span>
      {onRemove && (
        <Button variant="ghost" size="sm" leftIcon="trash" onClick={onRemove}>
          Xoá hình
        </Button>
      )}
    </figcaption>
  </figure>
);
