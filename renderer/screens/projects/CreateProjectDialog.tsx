/*
 * Asks for a level and a name and creates a project from them through the createProject command. A
 * usable proposal fills both fields once, when the dialog mounts; from then on the local state is
 * what counts. Submitting the form, by button or by Enter, runs create(), which locks the dialog
 * while the command runs. Success hands the new row to the parent, which has to close the dialog;
 * a refusal unlocks it and shows the reason above the buttons.
 */
import { useId, useState } from "react";
import type { ProjectRow } from "#core/app/project.ts";
import { ProjectName } from "#core/base/text.ts";
import { LEVELS, type Level } from "#core/base/vocabularies.ts";
import { Banner } from "../../kit/Banner.tsx";
import { Button } from "../../kit/Button.tsx";
import { ChoiceGroup } from "../../kit/ChoiceGroup.tsx";
import { Input } from "../../kit/Input.tsx";
import { Modal } from "../../kit/Modal.tsx";
import { callCommand } from "../../shell/bridge.ts";
import { appMessages } from "../../texts/app-messages.ts";
import { appTexts } from "../../texts/app-texts.ts";
import { errorMessage } from "../../texts/error-messages.ts";
import { levelLabels } from "../../texts/labels.ts";

const levelOptions = LEVELS.map((level) => ({ value: level, label: levelLabels[level] }));

/** `prefill` is what the assistant proposes; one without a name counts as none. */
export function CreateProjectDialog({
  prefill,
  onCreated,
  onCancel,
}: {
  prefill: { level: Level; name: string } | null;
  onCreated: (project: ProjectRow) => void;
  onCancel: () => void;
}) {
  // A name of spaces trims to an empty, falsy string, so the level proposed with it is dropped
  // too. Otherwise the name is kept as proposed, untrimmed.
  const suggestion = prefill?.name.trim() ? prefill : null;
  const [level, setLevel] = useState(suggestion?.level);
  const [name, setName] = useState(suggestion?.name ?? "");
  const [busy, setBusy] = useState(false);
  const [error, setError] = useState<string>();
  const titleId = useId();

  const isValid = ProjectName.safeParse(name).success;
  // An untouched or blank field is invalid but not wrong: the button stays disabled and no error
  // hint appears.
  const isWrong = !isValid && name.trim() !== "";
  const nameLabel = "Tên dự án";

  async function create() {
    // Also narrows level, which is undefined until a choice is made, to the type that the command
    // takes.
    if (!level || !isValid) return;
    setBusy(true);
    setError(undefined);
    const reply = await callCommand("createProject", { level, name: name.trim() });
    // busy stays true on success, so the name remains read-only and cancelling disabled until the
    // parent removes the dialog.
    if (reply.ok) return onCreated(reply.data);
    setBusy(false);
    setError(errorMessage(reply.code, reply));
  }

  return (
    <Modal labelledBy={titleId} blocking={busy} onRequestClose={onCancel}>
      <h2 id={titleId} className="ui-dialog__title">
        Tạo dự án
      </h2>
      <form
        onSubmit={(event) => {
          // Without this the browser would submit the form itself and reload the page.
          event.preventDefault();
          create();
        }}
      >
        <div className="ui-dialog__body">
          {suggestion && <Banner tone="info">{appTexts.suggestedByAssistant}</Banner>}
          <ChoiceGroup
            legend={suggestion ? "Cấp · Trợ lý điền" : "Cấp"}
            name="project-level"
            required
            value={level}
            options={levelOptions}
            onChange={setLevel}
          />
          <Input
            label={nameLabel}
            required
            error={isWrong}
            hint={isWrong ? appMessages.invalidInput(nameLabel) : suggestion && "Trợ lý điền"}
            readOnly={busy}
            value={name}
            onChange={({ target }) => setName(target.value)}
          />
          {error && <Banner tone="error">{error}</Banner>}
        </div>
        <footer className="ui-dialog__footer">
          <Button variant="secondary" disabled={busy} onClick={onCancel}>
            Huỷ
          </Button>
          <Button type="submit" busy={busy} disabled={!level || !isValid}>
            Tạo dự án
          </Button>
        </footer>
      </form>
    </Modal>
  );
}
