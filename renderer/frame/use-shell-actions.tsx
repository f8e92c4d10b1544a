/** Carries out what the assistant's answers offer, and holds the dialogs that this opens. */
import { useState } from "react";
import { teachPrefillFields } from "#core/assistant/prefill-card.ts";
import type { Level } from "#core/base/vocabularies.ts";
import type { QuickStartRequest } from "../assistant/cards/QuickStartJob.tsx";
import type { AssistantActions } from "../assistant/store.ts";
import { cleanWishText } from "../assistant/use-wish-rewrite.ts";
import { CreateExamDialog, NewTeachDialog, QuickStartJob } from "../screens/home/lazy-dialogs.ts";
import { CreateProjectDialog } from "../screens/projects/CreateProjectDialog.tsx";
import { callCommand } from "../shell/bridge.ts";
import { screenStays } from "../shell/focus.ts";
import { navigate } from "../shell/navigation.ts";
import { artifactRoute, projectRoute } from "../shell/routes.ts";
import type { NewTeachPrefill, NewTeachResult } from "../teach/NewTeachDialog.tsx";

/**
 * `startNow` records where the dialog came from: true for an assistant's card, false for a tool
 * button. `goOnWith` needs it once the work exists.
 */
type NewTeach = { projectId: string | null; prefill: NewTeachPrefill; startNow: boolean };

/**
 * Returns the actions for the assistant and the dialogs for the frame to draw. An action either
 * sets the state that mounts a dialog, or creates the work through a command and queues a job for
 * it. The caller has to render `dialogs`, or neither dialogs nor jobs appear.
 */
export function useShellActions() {
  const [newProject, setNewProject] = useState<{ level: Level; name: string }>();
  const [newTeach, setNewTeach] = useState<NewTeach>();
  const [newExam, setNewExam] = useState<{ projectId: string | null }>();
  /** One after the other: each may ask the teacher something. */
  const [quickStarts, setQuickStarts] = useState<QuickStartRequest[]>([]);
  // Appends through an updater because `actions` is built once and would otherwise see the queue
  // of the first render. Two cards pressed in a row both stay in it.
  const begin = (start: QuickStartRequest) => setQuickStarts((waiting) => [...waiting, start]);

  /** The same for the frame's whole life. */
  const [actions] = useState<AssistantActions>(() => ({
    openScreen(target, projectId) {
      // The editors need a document, which no answer can name.
      if (target === "exam" || target === "lesson" || target === "deck") return;
      // A project without an id leads nowhere, so the call is then ignored.
      if (target !== "project") navigate({ screen: target, params: {} });
      else if (projectId) navigate(projectRoute(projectId));
    },
    createProject: setNewProject,
    // Creates the exam outside any project and tells the caller whether that worked; a failed
    // reply queues nothing.
    async prefillSetup(prefill, asked) {
      const ghiChu = cleanWishText(asked);
      // Taken before the command is awaited, so that it refers to the screen on which the teacher
      // pressed the card, not to one she opened meanwhile.
      const stays = screenStays();
      const reply = await callCommand("createExam", { projectId: null, prefill, ghiChu, from: "assistant" });
      if (reply.ok) begin({ kind: "exam", ...reply.data, stays });
      return reply.ok;
    },
    // Creates the work at once if the card names a topic for a lesson or a deck; anything else
    // goes to the dialog.
    async prefillTeach(card, asked) {
      const { kind, scope } = card;
      const { mon, lop, chuong, chuongTen, tenBai, quiz } = card.prefill;
      const prefilled = teachPrefillFields(card);
      const ghiChu = cleanWishText(asked);
      // Without a scope, the chapter is handed over under `named`, for example `{ chuong: 2 }`,
      // and the dialog has to settle the topic.
      if (kind === "bundle" || !scope) {
        const prefill = {
          kind,
          mon,
          lop,
          ...(scope ?? { named: { chuong, chuongTen } }),
          tenBai,
          quiz,
          prefilled,
          ghiChu,
        };
        setNewTeach({ projectId: null, prefill, startNow: true });
        // True means here that the dialog was opened; nothing has been created yet.
        return true;
      }
      const stays = screenStays();
      // A `quiz` on a lesson's card is dropped, as it is sent for decks alone.
      const reply = await callCommand("createTeach", {
        projectId: null,
        scope: { mon, lop, ...scope },
        tenBai,
        quiz: kind === "deck" ? quiz : undefined,
        prefilled,
        kind,
        ghiChu,
      });
      if (reply.ok) begin({ kind, ...reply.data, stays });
      return reply.ok;
    },
    // Opens an empty dialog for the tool. The teacher chose it herself, so the finished work leads
    // to its setup and not to a job.
    openTool(tool, projectId) {
      if (tool === "exam") setNewExam({ projectId });
      else setNewTeach({ projectId, prefill: { kind: tool }, startNow: false });
    },
  }));

  // Decides what follows the dialog. Opened by a tool button, a plain work goes to its setup;
  // opened by a card, it is queued as a job, unless it is a bundle. This job carries no `stays`,
  // unlike those created straight from a card.
  function goOnWith({ kind, projectId, artifactId, custom, bundle }: NewTeachResult, startNow: boolean) {
    setNewTeach(undefined);
    const openSetup = () => navigate(artifactRoute(kind, projectId, artifactId, { step: "setup" }));
    // What was described in free words, and what was made as a bundle, has its job from the dialog.
    if (custom) {
      // "started" from a tool button shows the work; any other custom result just closes the
      // dialog.
      if (custom === "started" && !startNow) openSetup();
    } else if (!startNow) openSetup();
    else if (!bundle) begin({ kind, projectId, artifactId });
  }

  // Only the head of the queue is mounted. When it is done, it is removed by identity, and the
  // next one mounts afresh because its artifact id is the key.
  const dialogs = (
    <>
      {newProject && (
        <CreateProjectDialog
          prefill={newProject}
          onCreated={({ id }) => {
            // Clears the state as well as navigating, since these dialogs belong to the frame and
            // would stay open over the new screen.
            setNewProject(undefined);
            navigate(projectRoute(id));
          }}
          onCancel={() => setNewProject(undefined)}
        />
      )}
      {newTeach && (
        <NewTeachDialog
          {...newTeach}
          onCreated={(result) => goOnWith(result, newTeach.startNow)}
          onCancel={() => setNewTeach(undefined)}
        />
      )}
      {newExam && (
        <CreateExamDialog
          {...newExam}
          onCreated={({ projectId, artifactId }) => {
            // An exam made here goes to its setup step; only the card's way through `prefillSetup`
            // queues a job.
            setNewExam(undefined);
            navigate(artifactRoute("exam", projectId, artifactId, { step: "setup" }));
          }}
          onCancel={() => setNewExam(undefined)}
        />
      )}
      {quickStarts.slice(0, 1).map((start) => (
        <QuickStartJob
          key={start.artifactId}
          start={start}
          onDone={() => setQuickStarts((waiting) => waiting.filter((other) => other !== start))}
        />
      ))}
    </>
  );
  return { actions, dialogs };
}
