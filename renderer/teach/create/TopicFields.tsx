/*
 * Draws the form for new work in stages, as far as `choice` has got. An error replaces the whole
 * form, and a missing grade leaves at most the loading sign. Grade and subject come next, chapter
 * and topic once there is a chapter, and the lesson name and wish once the scope is complete. No
 * field holds state: edits go out through `choice.wish`, and the values shown come back from
 * `choice`, which fills in what was not chosen.
 */
import type { Subject } from "#core/base/subjects.ts";
import { TEN_BAI_MAX } from "#core/teach/setup.ts";
import { Banner } from "../../kit/Banner.tsx";
import { Input } from "../../kit/Input.tsx";
import { Loading } from "../../kit/Loading.tsx";
import { Select } from "../../kit/Select.tsx";
import { gradeOptions, subjectOptions } from "../../screens/exam/subject-choice.ts";
import { appMessages } from "../../texts/app-messages.ts";
import { errorMessage } from "../../texts/error-messages.ts";
import { teachTexts } from "../../texts/teach-texts.ts";
import { WishField } from "../WishField.tsx";
import type { TopicChoice } from "./use-topic-choice.ts";

/**
 * Shared by the label and the error hint, so that both name the field alike.
 */
const projectNameLabel = "Tên dự án";

/**
 * Option values are strings, so the handlers turn them back with `Number` before they wish for an
 * index.
 */
const byIndex = (items: { index: number; name: string }[]) =>
  items.map(({ index, name }) => ({ value: String(index), label: name }));

/** The new work, chosen from the curriculum. `project` is null inside a project, where there is none to choose. */
export function TopicFields({
  choice,
  project,
  busy,
}: {
  choice: TopicChoice;
  project: "new" | "existing" | null;
  busy: boolean;
}) {
  const { wish, lop, mon, chapter, topic, error } = choice;
  if (error) return <Banner tone="error">{errorMessage(error.code, error)}</Banner>;
  // Once loading has ended without a grade, this returns `false`, which React renders as nothing.
  if (lop === undefined) return choice.loading && <Loading />;
  // Spread into a change of grade or subject. The keys must be present as `undefined`, because
  // `wish` merges over the old values: without them, chapter 3 picked for one subject would be
  // looked up among the chapters of the next.
  const firstTopic = { named: undefined, chuong: undefined, chuDe: undefined };
  // Until there is a scope to build a name from, the project name is an empty string that nobody
  // typed. It is marked wrong only when a scope exists or the teacher has edited the name.
  const isNameWrong = !choice.isProjectNameValid && (choice.scope !== null || choice.wished.projectName !== undefined);
  return (
    <>
      {project === "new" && (
        <Input
          label={projectNameLabel}
          error={isNameWrong}
          hint={isNameWrong && appMessages.invalidInput(projectNameLabel)}
          readOnly={busy}
          value={choice.projectName}
          onChange={({ target }) => wish({ projectName: target.value })}
        />
      )}
      {project === "existing" && (
        <Select
          label="Dự án Phổ thông"
          value={choice.project?.id ?? ""}
          options={choice.projects.map(({ id, name }) => ({ value: id, label: name }))}
          onChange={({ target }) => wish({ project: target.value })}
        />
      )}
      <div className="lx-new-teach__pair">
        <Select
          label="Lớp"
          value={lop}
          options={gradeOptions(choice.grades)}
          onChange={({ target }) => wish({ lop: Number(target.value), ...firstTopic })}
        />
        <Select
          label="Môn"
          value={mon}
          options={subjectOptions(choice.subjects, lop)}
          onChange={({ target }) => wish({ mon: target.value as Subject, ...firstTopic })}
        />
        {chapter && (
          <>
            <Select
              label="Chương"
              title={chapter.name}
              value={chapter.index}
              options={byIndex(choice.chapters)}
              onChange={({ target }) => wish({ chuong: Number(target.value), chuDe: undefined })}
            />
            <Select
              label="Chủ đề"
              title={topic?.name}
              value={topic?.index ?? ""}
              options={byIndex(chapter.topics)}
              onChange={({ target }) => wish({ chuDe: Number(target.value) })}
            />
          </>
        )}
      </div>
      {!chapter && choice.loading && <Loading />}
      {choice.scope && (
        <>
          <Input
            label={teachTexts.factName}
            error={!choice.isNameValid}
            hint={choice.isNameValid ? teachTexts.tenBaiHelp : appMessages.invalidInput(teachTexts.factName)}
            maxLength={TEN_BAI_MAX}
            readOnly={busy}
            value={choice.tenBai}
            onChange={({ target }) => wish({ tenBai: target.value })}
          />
          <WishField
            wish={choice.wished.ghiChu ?? ""}
            hint={teachTexts.wishHelp}
            disabled={busy}
            onChange={(ghiChu) => wish({ ghiChu })}
          />
        </>
      )}
    </>
  );
}
