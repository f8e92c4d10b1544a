import { useEffect, useState } from "react";
import type { CommandInput } from "#core/commands.ts";
import { examLayout, exportParts } from "#core/exam/layout.ts";
import { defaultCodeOptions } from "#core/exam/shuffle.ts";
import type { ExamView } from "#core/exam/view.ts";
import { VersionPill } from "../../../artifact/checks.tsx";
import { documentView } from "../../../artifact/document-view.tsx";
import { PageFit } from "../../../artifact/PageFit.tsx";
import { PreviewCheckExport } from "../../../artifact/PreviewCheckExport.tsx";
import { savesOf } from "../../../artifact/saves.ts";
import { ErrorState } from "../../../kit/ErrorState.tsx";
import { Loading } from "../../../kit/Loading.tsx";
import { type QueryError, useCommandQuery } from "../../../shell/use-command-query.ts";
import { errorMessage } from "../../../texts/error-messages.ts";
import { examPartLabel } from "../../../texts/exam-labels.ts";
import { CheckPanel } from "./CheckPanel.tsx";
import { ExamExportBar } from "./ExamExportBar.tsx";
import { ExportChecks } from "./ExportChecks.tsx";
import { ExportOptions, useExportOptions } from "./ExportOptions.tsx";

/** The third step: the papers as they will be printed, their checks and approval, and their files. */
export function ExamExportStep({ exam, onOpenQuestion }: { exam: ExamView; onOpenQuestion: (id: string) => void }) {
  const { artifact, model, version, gates } = exam;
  const ids = { artifactId: artifact.id, versionId: version.id };
  /** Options that were chosen when the step was last open may still be on their way. */
  const [isSettled, setSettled] = useState(false);
  useEffect(() => {
    const saved = savesOf(artifact).settled(version);
    saved.then(() => setSettled(true));
  }, [artifact, version]);
  const query = useCommandQuery("getExamExport", ids, { domains: ["exams"], skip: !isSettled });
  const view = query.data;
  const saves = useExportOptions(exam, query.show);
  const [invalid, setInvalid] = useState(false);

  const parts = view?.parts ?? exportParts(examLayout(model), defaultCodeOptions(model.setup));
  const [chosen, setChosen] = useState(parts[0]!);
  const at = Math.max(0, parts.indexOf(chosen));
  const part = parts[at]!;

  const out = view ? (
    <>
      <ExportOptions view={view} saves={saves} onInvalid={setInvalid} />
      <ExportChecks exam={exam} view={view} />
      <ExamExportBar exam={exam} view={view} waiting={saves.saving ? "saving" : invalid ? "invalid" : null} />
    </>
  ) : (
    <Pending {...query} />
  );

  return (
    <PreviewCheckExport
      places={parts.map(examPartLabel)}
      placesLabel="Các phần"
      at={at}
      onPick={(index) => setChosen(parts[index]!)}
      name={examPartLabel(part)}
      status={<VersionPill status={version.status} />}
      issues={gates.blockingOutsideP10 + gates.unackedWarnings}
      canApprove={version.status !== "approved" && !exam.readOnly}
      onClose={(panel) => panel === "out" && setInvalid(false)}
      check={<CheckPanel exam={exam} onOpenQuestion={onOpenQuestion} />}
      out={out}
    >
      {/* A sheet for each part and version: none shows what was read for another. */}
      <Sheet key={`${version.id} ${part}`} {...ids} part={part} />
    </PreviewCheckExport>
  );
}

function Sheet(request: CommandInput<"previewExam">) {
  const preview = useCommandQuery("previewExam", request, { domains: ["exams"] });
  return preview.data ? <PageFit>{documentView(preview.data)}</PageFit> : <Pending {...preview} />;
}

const Pending = ({ error, reload }: { error: QueryError | undefined; reload: () => void }) =>
  error ? <ErrorState message={errorMessage(error.code, error)} onRetry={reload} /> : <Loading />;
