/** The choice of a project and of a topic of the curriculum: what the teacher has not chosen follows from what they have. */
import { useState } from "react";
import { type NamedChapter, namedChapter } from "#core/assistant/prefill-card.ts";
import { isBlank, truncateText } from "#core/base/plain-text.ts";
import { subjectName } from "#core/base/subjects.ts";
import { ProjectName } from "#core/base/text.ts";
import { type PackScope, TEN_BAI_MAX } from "#core/teach/setup.ts";
import { teachSetupTitle } from "#core/teach/setup-rules.ts";
import { offeredGrades, subjectForGrade, subjectsOfGrade, usualGrade } from "../../screens/exam/subject-choice.ts";
import { useCommandQuery } from "../../shell/use-command-query.ts";

/**
 * Holds only what was asked for. A key that is missing or `undefined` means that the hook works
 * the value out.
 */
type Wished = Partial<PackScope> & {
  named?: NamedChapter;
  project?: string;
  projectName?: string;
  tenBai?: string;
  ghiChu?: string;
};

export function useTopicChoice(projectId: string | null, first: Wished) {
  const [wished, setWished] = useState(first);

  const pack = useCommandQuery("listExamSubjects", {}, { domains: [] });
  const subjects = pack.data?.subjects ?? [];
  const grades = offeredGrades(subjects);
  const lop = usualGrade(grades, wished.lop);
  const mon = lop === undefined ? undefined : subjectForGrade(subjects, lop, wished.mon);

  // A subject is needed as well as valid standards, since chapters are asked for by subject and
  // grade.
  const hasChapters = pack.data?.standards.status === "valid" && mon !== undefined;
  // "toan" and 10 only satisfy the input type. Without a grade there is no subject, and without a
  // subject the query is skipped, so these two are never asked for.
  const curriculum = useCommandQuery(
    "getCurriculum",
    { mon: mon ?? "toan", lop: lop ?? 10 },
    { domains: [], skip: !hasChapters },
  );
  // An error counts as no chapters, even if data is held. Chapter, topic and scope are then empty
  // too.
  const chapters = (!curriculum.error && curriculum.data?.chapters) || [];
  // An exact index wins, then a chapter found by name, then the first. A wished index that is not
  // in this list falls through instead of leaving the choice empty.
  const chapter =
    chapters.find(({ index }) => index === wished.chuong) ?? namedChapter(chapters, wished.named ?? {}) ?? chapters[0];
  const topic = chapter?.topics.find(({ index }) => index === wished.chuDe) ?? chapter?.topics[0];
  // Chapter and topic are tested as objects, so an index of 0 still gives a scope.
  const scope = mon && lop && chapter && topic && { mon, lop, chuong: chapter.index, chuDe: topic.index };

  // Inside a project there is nothing to pick, so the list is not fetched.
  const listed = useCommandQuery("listProjects", { level: "k12" }, { domains: ["projects"], skip: projectId !== null });
  const projects = listed.data?.rows.filter(({ status }) => status === "active") ?? [];
  // `??` keeps a name that the teacher has emptied; with `||` the suggestion would spring back
  // while she clears the field.
  const projectName = wished.projectName ?? (scope ? teachSetupTitle({ ...scope, chuDe: topic }) : "");
  // A topic may have a longer name than a lesson may.
  const tenBai = wished.tenBai ?? truncateText(topic?.name ?? "", TEN_BAI_MAX);

  return {
    wished,
    // Merges over the latest state, so two changes in a row both hold. A key given as `undefined`
    // clears the earlier wish.
    wish: (change: Wished) => setWished((before) => ({ ...before, ...change })),
    error: pack.error,
    /** While true, the chapters are still those of the subject that was chosen before. */
    loading: pack.loading || (hasChapters && (curriculum.loading || (!curriculum.data && !curriculum.error))),
    grades,
    lop,
    subjects: lop === undefined ? [] : subjectsOfGrade(subjects, lop),
    mon,
    subjectText: mon && lop ? `${subjectName(mon, lop)} ${lop}` : undefined,
    chapters,
    chapter,
    topic,
    scope: scope || null,
    projects,
    project: projects.find(({ id }) => id === wished.project) ?? projects[0],
    projectName,
    isProjectNameValid: ProjectName.safeParse(projectName).success,
    tenBai,
    isNameValid: !isBlank(tenBai) && tenBai.trim().length <= TEN_BAI_MAX,
  };
}
export type TopicChoice = ReturnType<typeof useTopicChoice>;
