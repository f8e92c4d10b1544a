import { useState } from "react";
import type { ProjectRow } from "#core/app/project.ts";
import type { MessageView } from "#core/assistant/conversation.ts";
import { Button } from "../../kit/Button.tsx";
import { Select } from "../../kit/Select.tsx";
import { callCommand } from "../../shell/bridge.ts";
import { focusIfIdle } from "../../shell/focus.ts";
import { navigate } from "../../shell/navigation.ts";
import { useCommandAction } from "../../shell/use-command-action.ts";
import { assistantTexts } from "../../texts/assistant-texts.ts";
import { useAssistant } from "../store.ts";

/** Keeps an answer with sections as a report: in the project on screen, or in one that the teacher picks. */
export function SaveResearchButton({ message }: { message: MessageView }) {
  const onScreen = useAssistant(({ screen }) => screen?.projectId);
  const { busy, error, run } = useCommandAction();
  const [projects, setProjects] = useState<ProjectRow[]>();
  const [picked, setPicked] = useState<string>();
  const [justSaved, setJustSaved] = useState<MessageView["report"]>();
  const saved = justSaved ?? message.report;

  async function offerProjects() {
    const reply = await run(() => callCommand("listProjects", { status: "active" }));
    if (reply?.ok) setProjects(reply.data.rows);
  }

  async function save(projectId: string) {
    const reply = await run(() => callCommand("saveResearch", { messageId: message.id, projectId }));
    if (reply?.ok) setJustSaved({ id: projectId, ...reply.data });
  }

  /** Each step takes the place of the one before, and with it the focus. */
  function step() {
    if (saved) {
      const open = () => navigate({ screen: "research", params: saved });
      return (
        <p className="lx-as-outcome">
          <span role="status">Đã lưu vào dự án</span>
          <Button ref={focusIfIdle} variant="ghost" size="sm" onClick={open}>
            Mở báo cáo
          </Button>
        </p>
      );
    }
    if (!projects) {
      const begin = () => (onScreen ? save(onScreen) : offerProjects());
      return (
        <Button variant="secondary" size="sm" leftIcon="folder" busy={busy} onClick={begin}>
          Lưu vào dự án
        </Button>
      );
    }
    const chosen = picked ?? projects[0]?.id;
    if (!chosen) return <p className="lx-as-outcome">{assistantTexts.noProjectToSave}</p>;
    return (
      <>
        <Select
          ref={focusIfIdle}
          label={<span className="ui-unseen">Dự án</span>}
          options={projects.map(({ id, name }) => ({ value: id, label: name }))}
          value={chosen}
          onChange={({ target }) => setPicked(target.value)}
        />
        <Button size="sm" busy={busy} onClick={() => save(chosen)}>
          Lưu
        </Button>
      </>
    );
  }

  return (
    <div className="lx-as-save">
      {step()}
      {error && (
        <p className="lx-as-outcome" role="alert">
          {error}
        </p>
      )}
    </div>
  );
}
