/** The three sections of the official template as fields. */
import "./LessonPlanEditor.css";
import { memo } from "react";
import { sameData } from "#core/artifact/fingerprint.ts";
import { lessonFigureNumbers } from "#core/teach/lesson-body.ts";
import type { LessonBody, LessonEditKey } from "#core/teach/lesson-model.ts";
import type { TeachTopic } from "#core/teach/setup.ts";
import { Banner } from "../../kit/Banner.tsx";
import { Card } from "../../kit/Card.tsx";
import { inPlace } from "../../kit/in-place.tsx";
import { Textarea } from "../../kit/Textarea.tsx";
import { teachTexts } from "../../texts/teach-texts.ts";
import { ActivityEditor, EditedMark, type EditPlan } from "./ActivityEditor.tsx";
import {
  mentionsFigure,
  overfullLists,
  type PlanListKey,
  planListFields,
  readLessonList,
  setLessonListField,
} from "./plan-fields.ts";

/**
 * `section` must match the value in `planListFields`, as a field with any other section would not
 * be drawn. The third section is missing here because it holds activities and not lists.
 */
const listSections = [
  { section: "I", title: "I. Mục tiêu" },
  { section: "II", title: "II. Thiết bị dạy học và học liệu" },
];

export function LessonPlanEditor({
  body,
  yccd,
  edited,
  disabled,
  figuresDropped,
  onChange,
}: {
  body: LessonBody;
  yccd: TeachTopic["yccd"];
  /**
   * Both lists and activities find their marks here. An activity gets the units with its own
   * prefix: of "hd1.phut" and "hd3.buoc2", activity 1 receives only the first. The dot in the
   * prefix ends the number, so "hd1." cannot match a longer one.
   */
  edited: LessonEditKey[];
  disabled: boolean;
  /**
   * Not enough for the warning on its own: the text must also still mention a figure.
   */
  figuresDropped: boolean;
  /** Stays the same function: a key then draws only the part that it was typed into. */
  onChange: EditPlan;
}) {
  // Computed from the whole body and then handed out by place: the outer index is the activity,
  // the inner one the figure within it.
  const figureNumbers = lessonFigureNumbers(body);
  const overfull = overfullLists(body);
  return (
    <>
      {listSections.map(({ section, title }) => (
        <Card key={section} title={title} headingLevel={3} className="lx-plan-fields">
          {planListFields
            .filter((field) => field.section === section)
            .map(({ key, label, unit }) => (
              <ListField
                key={key}
                field={key}
                label={label}
                lines={readLessonList(body, key)}
                excess={overfull.find((list) => list.key === key)?.excess ?? null}
                isEdited={edited.includes(unit)}
                disabled={disabled}
                onChange={onChange}
              />
            ))}
        </Card>
      ))}
      <Card title="III. Tiến trình dạy học" headingLevel={3} className="lx-plan-fields">
        {figuresDropped && mentionsFigure(body) && <Banner tone="warning">{teachTexts.figureRemovedHint}</Banner>}
        {inPlace(body.hoatDong, (activity, place) => (
          <ActivityEditor
            k={place + 1}
            activity={activity}
            yccd={yccd}
            edited={edited.filter((unit) => unit.startsWith(`hd${place + 1}.`))}
            disabled={disabled}
            figureNumbers={figureNumbers[place]!}
            onChange={onChange}
          />
        ))}
      </Card>
    </>
  );
}

type List = {
  field: PlanListKey;
  label: string;
  lines: string[];
  /**
   * Null when the list fits. Any other value is shown as the notice and also marks the field as
   * wrong.
   */
  excess: string | null;
  isEdited: boolean;
  disabled: boolean;
  onChange: EditPlan;
};

/**
 * Splitting keeps blank lines, so "a", an empty line and "b" come back as three lines. Dropping
 * them here would swallow each press of Enter, since the new line starts out empty. `lines` is a
 * new array whenever it is split or filtered, so the comparison has to look at the data and not at
 * the reference. `name` is what `LessonPlanStep` searches for when it moves the focus to an
 * overfull list.
 */
const ListField = memo(
  ({ field, label, lines, excess, isEdited, disabled, onChange }: List) => (
    <Textarea
      label={label}
      hint={
        <>
          {isEdited && (
            <>
              <EditedMark />
              {" · "}
            </>
          )}
          {teachTexts.perLine}
        </>
      }
      notice={excess}
      error={excess !== null}
      name={field}
      rows={3}
      disabled={disabled}
      value={lines.join("\n")}
      onChange={({ target: { value } }) => onChange((body) => setLessonListField(body, field, value.split("\n")))}
    />
  ),
  sameData,
);
