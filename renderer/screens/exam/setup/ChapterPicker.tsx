/** The chapters of the exam: ticked in the curriculum, or typed where it has none. */
import "./ChapterPicker.css";
import { useState } from "react";
import type { StandardsStatus } from "#core/artifact/view.ts";
import { foldAccents, isBlank } from "#core/base/plain-text.ts";
import { subjectName } from "#core/base/subjects.ts";
import type { CurriculumChapter } from "#core/exam/curriculum-view.ts";
import { MAX_CHAPTERS, MAX_TOPIC_LENGTH } from "#core/exam/setup.ts";
import { Banner } from "../../../kit/Banner.tsx";
import { Card } from "../../../kit/Card.tsx";
import { Checkbox } from "../../../kit/Checkbox.tsx";
import { ErrorState } from "../../../kit/ErrorState.tsx";
import { Input } from "../../../kit/Input.tsx";
import { Loading } from "../../../kit/Loading.tsx";
import { useCommandQuery } from "../../../shell/use-command-query.ts";
import { errorMessage } from "../../../texts/error-messages.ts";
import { examMessages } from "../../../texts/exam-messages.ts";
import { examScreenTexts } from "../../../texts/exam-screen-texts.ts";
import { toggleChapter } from "./edits.ts";
import { prefillMark, type SetupFields } from "./fields.tsx";

export function ChapterPicker({
  setup,
  prefilled,
  disabled,
  standards,
  usedRows,
  onChange,
}: SetupFields & { standards: StandardsStatus; usedRows: ReadonlySet<string> }) {
  const { mon, lop, chuong } = setup;
  const hasPackage = standards.status === "valid";
  const { data, error, reload } = useCommandQuery("getCurriculum", { mon, lop }, { domains: [], skip: !hasPackage });
  const [search, setSearch] = useState("");
  const [leftOut, setLeftOut] = useState(0);

  function toggle(chapter: CurriculumChapter, on: boolean) {
    const toggled = toggleChapter(setup, chapter, on);
    setLeftOut(toggled.leftOut);
    onChange(toggled.setup);
  }

  const typedChapter = (
    <Input
      label="Tên chương"
      maxLength={MAX_TOPIC_LENGTH}
      disabled={disabled}
      value={chuong.find(({ index }) => index === null)?.name ?? ""}
      onChange={({ target }) =>
        onChange({ ...setup, chuong: isBlank(target.value) ? [] : [{ index: null, name: target.value.trimStart() }] })
      }
    />
  );

  function choices() {
    if (!hasPackage)
      return (
        <>
          <Banner tone="warning">{examMessages.packBroken}</Banner>
          {typedChapter}
        </>
      );
    if (!data) return error ? <ErrorState message={errorMessage(error.code, error)} onRetry={reload} /> : <Loading />;
    if (data.chapters.length === 0) {
      return (
        <>
          <Banner tone="info">{examMessages.noChapters(subjectName(mon, lop), lop)}</Banner>
          {typedChapter}
        </>
      );
    }
    const sought = foldAccents(search.trim());
    const locked = new Set(setup.matrix.filter(({ key }) => usedRows.has(key)).map((row) => row.chuong));
    return (
      <>
        <Input
          type="search"
          label={<span className="ui-unseen">Tìm chương</span>}
          placeholder="Tìm chương"
          value={search}
          onChange={({ target }) => setSearch(target.value)}
        />
        <div className="lx-chapters__list">
          {data.chapters
            .filter(({ name }) => foldAccents(name).includes(sought))
            .map((chapter) => {
              const isChosen = chuong.some(({ index }) => index === chapter.index);
              return (
                <Checkbox
                  key={chapter.index}
                  label={
                    <>
                      {chapter.name} <span className="lx-chapters__topics">· {chapter.topics.length} chủ đề</span>
                    </>
                  }
                  checked={isChosen}
                  disabled={disabled || locked.has(chapter.index) || (!isChosen && chuong.length >= MAX_CHAPTERS)}
                  onChange={({ target }) => toggle(chapter, target.checked)}
                />
              );
            })}
        </div>
        {leftOut > 0 && <Banner tone="warning">{examScreenTexts.topicsLeftOut(leftOut)}</Banner>}
      </>
    );
  }

  const isPrefilled = prefilled.includes("chuong");
  return (
    <Card
      className="lx-chapters"
      title="Chương"
      collapsible
      defaultOpen={chuong.length === 0}
      subtitle={prefillMark(isPrefilled).hint}
      summary={prefillMark(isPrefilled, chuong.map(({ name }) => name).join(" · ")).hint}
    >
      {choices()}
    </Card>
  );
}
