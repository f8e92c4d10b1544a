/** Begins the AI work on a document that was just created. What cannot begin at once is left to the document's setup. */
import { useEffect, useEffectEvent, useState } from "react";
import { subjectName } from "#core/base/subjects.ts";
import { examSetupProblems } from "#core/exam/setup-rules.ts";
import { lessonSubjectName } from "#core/teach/setup.ts";
import { teachSetupProblems } from "#core/teach/setup-rules.ts";
import type { DeckView } from "#core/teach/view.ts";
import { ExamEstimateDialog } from "../../screens/jobs/ExamEstimateDialog.tsx";
import { jobTitle, teachName } from "../../screens/jobs/job-status.ts";
import { TeachEstimateDialog } from "../../screens/jobs/TeachEstimateDialog.tsx";
import { callCommand } from "../../shell/bridge.ts";
import { navigate } from "../../shell/navigation.ts";
import { artifactRoute } from "../../shell/routes.ts";
import { useNoteJob } from "../store.ts";

export type QuickStartRequest = {
  kind: "exam" | "lesson" | "deck";
  projectId: string;
  artifactId: string;
  /** Whether the teacher may still be taken to the setup. */
  stays?: () => boolean;
};

type StartFacts = { versionId: string; revision: number; name: string; subject: string };

async function loadExamStart({ artifactId }: QuickStartRequest): Promise<StartFacts | null> {
  const reply = await callCommand("getExam", { artifactId });
  if (!reply.ok || examSetupProblems(reply.data.model.setup).length > 0) return null;
  const { artifact, version, model } = reply.data;
  const subject = `${subjectName(model.setup.mon, model.setup.lop)} ${model.setup.lop}`;
  return { versionId: version.id, revision: version.revision, name: artifact.title, subject };
}

async function loadTeachStart({ kind, artifactId }: QuickStartRequest): Promise<StartFacts | null> {
  const reply = await callCommand(kind === "deck" ? "getDeck" : "getLesson", { artifactId });
  if (!reply.ok || teachSetupProblems(reply.data.model.setup).length > 0) return null;
  const view = reply.data.kind === "deck" ? await applyLastDeckTemplate(reply.data) : reply.data;
  const { version, model } = view;
  const subject = `${lessonSubjectName(model.setup)} ${model.setup.lop}`;
  return { versionId: version.id, revision: version.revision, name: teachName(view), subject };
}

/** A deck without a template gets the one used last. If that fails, it starts without. */
async function applyLastDeckTemplate(deck: DeckView) {
  const { artifact, version, model } = deck;
  if (model.setup.mauId) return deck;
  const templates = await callCommand("listDeckTemplates", {});
  const last = templates.ok && templates.data.items.find(({ id }) => id === templates.data.last);
  if (!last) return deck;
  const base = { artifactId: artifact.id, versionId: version.id, revision: version.revision };
  const saved = await callCommand("saveDeckSetup", { ...base, setup: { ...model.setup, mauId: last.id } });
  return saved.ok ? saved.data : deck;
}

export function QuickStartJob({
  start,
  here = true,
  onDone,
}: {
  start: QuickStartRequest;
  /** The job is noted in the conversation on screen, not in that of its project. */
  here?: boolean;
  onDone: (started: boolean) => void;
}) {
  const { kind, projectId, artifactId } = start;
  const noteJob = useNoteJob();
  const [facts, setFacts] = useState<StartFacts>();

  function leave() {
    onDone(false);
    navigate(artifactRoute(kind, projectId, artifactId, { step: "setup" }));
  }

  const load = useEffectEvent(() => (kind === "exam" ? loadExamStart(start) : loadTeachStart(start)));
  const goOn = useEffectEvent((loaded: StartFacts | null) => {
    if (loaded) setFacts(loaded);
    else if (start.stays?.() === false) onDone(false);
    else leave();
  });
  useEffect(() => {
    let isShown = true;
    load().then((loaded) => isShown && goOn(loaded));
    return () => {
      isShown = false;
    };
  }, []);
  if (!facts) return null;

  const { versionId, revision, name, subject } = facts;
  const job = { artifactId, versionId, revision, regenerate: false };
  const note = (jobId: string) =>
    noteJob({ projectId, loai: kind, artifactId, jobId, text: jobTitle(kind, {}, name) }, { here });

  if (kind === "exam") {
    const started = (jobId: string) => {
      note(jobId);
      onDone(true);
    };
    return (
      <ExamEstimateDialog
        {...job}
        retry={false}
        verifyOnly={false}
        subject={subject}
        onStarted={started}
        onCancel={leave}
      />
    );
  }

  async function run() {
    const reply = await (kind === "deck"
      ? callCommand("startDeckJob", job)
      : callCommand("startLessonJob", { ...job, reviewOnly: false }));
    if (reply.ok) note(reply.data.jobId);
    return reply;
  }
  return (
    <TeachEstimateDialog
      request={{ part: kind, artifactId }}
      title={`${kind === "deck" ? "Sinh slide" : "Sinh giáo án"} ${subject}`}
      regenerate={false}
      run={run}
      fallback={{ label: "Mở thiết lập", run: leave }}
      onStarted={() => onDone(true)}
      onCancel={leave}
    />
  );
}
