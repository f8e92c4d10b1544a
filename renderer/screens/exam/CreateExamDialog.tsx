import "./CreateExamDialog.css";
import { useState } from "react";
import type { Subject } from "#core/base/subjects.ts";
import { ProjectName } from "#core/base/text.ts";
import { examProjectName } from "#core/exam/titles.ts";
import { Banner } from "../../kit/Banner.tsx";
import { Button } from "../../kit/Button.tsx";
import { ChoiceGroup } from "../../kit/ChoiceGroup.tsx";
import { Dialog } from "../../kit/Dialog.tsx";
import { Input } from "../../kit/Input.tsx";
import { Loading } from "../../kit/Loading.tsx";
import { Select } from "../../kit/Select.tsx";
import { callCommand } from "../../shell/bridge.ts";
import { useCommandAction } from "../../shell/use-command-action.ts";
import { useCommandQuery } from "../../shell/use-command-query.ts";
import { appMessages } from "../../texts/app-messages.ts";
import { errorMessage } from "../../texts/error-messages.ts";
import {
  gradeOptions,
  offeredGrades,
  subjectForGrade,
  subjectOptions,
  subjectsOfGrade,
  usualGrade,
} from "./subject-choice.ts";

const nameLabel = "Tên dự án";

/** Creates an exam in a project, or outside one in a new or an existing project. */
export function CreateExamDialog({
  projectId,
  onCreated,
  onCancel,
}: {
  projectId: string | null;
  onCreated: (exam: { projectId: string; artifactId: string }) => void;
  onCancel: () => void;
}) {
  const curriculum = useCommandQuery("listExamSubjects", {}, { domains: [] });
  const projects = useCommandQuery(
    "listProjects",
    { level: "k12" },
    { domains: ["projects"], skip: projectId !== null },
  );
  const [target, setTarget] = useState<"new" | "existing">("new");
  /** What the teacher has chosen or typed; the rest follows from it. */
  const [wished, setWished] = useState<{ project?: string; mon?: Subject; lop?: number; name?: string }>({});
  const wish = (change: typeof wished) => setWished({ ...wished, ...change });
  const { busy, error, run } = useCommandAction();

  const subjects = curriculum.data?.subjects ?? [];
  const grades = offeredGrades(subjects);
  const lop = usualGrade(grades, wished.lop);
  const mon = lop === undefined ? undefined : subjectForGrade(subjects, lop, wished.mon);
  const prefill = mon && lop ? { mon, lop } : null;
  const active = projects.data?.rows.filter(({ status }) => status === "active") ?? [];
  const existing = active.find(({ id }) => id === wished.project) ?? active[0];
  const name = wished.name ?? (prefill ? examProjectName(prefill.mon, prefill.lop) : "");
  const isNameValid = ProjectName.safeParse(name).success;

  function choosePlace() {
    if (projectId !== null) return { projectId };
    if (target === "existing") return existing && { projectId: existing.id };
    return isNameValid ? { projectId: null, projectName: name.trim() } : undefined;
  }
  const place = choosePlace();

  async function create() {
    if (!place || !prefill) return;
    const reply = await run(() => callCommand("createExam", { ...place, prefill, from: "dialog" }));
    if (reply?.ok) onCreated(reply.data);
  }

  return (
    <Dialog
      title="Tạo đề kiểm tra"
      blocking={busy}
      onClose={onCancel}
      footer={
        <>
          <Button variant="secondary" aria-disabled={busy} onClick={onCancel}>
            Huỷ
          </Button>
          <Button busy={busy} disabled={!place || !prefill} onClick={create}>
            Tạo và mở
          </Button>
        </>
      }
    >
      {curriculum.loading && <Loading />}
      {curriculum.error && <Banner tone="error">{errorMessage(curriculum.error.code, curriculum.error)}</Banner>}
      {prefill && projectId === null && (
        <>
          <ChoiceGroup
            autoFocus
            legend="Dự án"
            name="exam-project"
            value={target}
            options={[
              { value: "new", label: "Dự án mới" },
              { value: "existing", label: "Dự án Phổ thông có sẵn", disabled: active.length === 0 },
            ]}
            onChange={(target) => {
              setTarget(target);
              // The list may get another first project while this one is shown.
              wish({ project: existing?.id });
            }}
          />
          {target === "new" ? (
            <Input
              label={nameLabel}
              error={!isNameValid}
              hint={!isNameValid && appMessages.invalidInput(nameLabel)}
              readOnly={busy}
              value={name}
              onChange={({ target }) => wish({ name: target.value })}
            />
          ) : (
            <Select
              label="Dự án Phổ thông"
              value={existing?.id ?? ""}
              options={active.map(({ id, name }) => ({ value: id, label: name }))}
              onChange={({ target }) => wish({ project: target.value })}
            />
          )}
        </>
      )}
      {prefill && (
        <div className="lx-create-exam__subject">
          <Select
            label="Lớp"
            autoFocus={projectId !== null}
            value={prefill.lop}
            options={gradeOptions(grades)}
            onChange={({ target }) => wish({ lop: Number(target.value) })}
          />
          <Select
            label="Môn"
            value={prefill.mon}
            options={subjectOptions(subjectsOfGrade(subjects, prefill.lop), prefill.lop)}
            onChange={({ target }) => wish({ mon: target.value as Subject })}
          />
        </div>
      )}
      {error && <Banner tone="error">{error}</Banner>}
    </Dialog>
  );
}
