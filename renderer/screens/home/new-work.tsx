/** The ways to a new exam, lesson plan or deck, on the home screen and in a project. */
import "./new-work.css";
import type { ComponentProps } from "react";
import type { ArtifactKind } from "#core/artifact/record.ts";
import { documentKindTiles } from "../../kit/DocumentBar.tsx";
import { Tile } from "../../kit/Tile.tsx";
import { navigate } from "../../shell/navigation.ts";
import { artifactRoute } from "../../shell/routes.ts";
import type { NewTeachPrefill } from "../../teach/NewTeachDialog.tsx";
import { CreateExamDialog, NewTeachDialog } from "./lazy-dialogs.ts";

export type NewWork = "exam" | "teach";

/** Stands in a group of the class `lx-start`. */
export const StartButton = ({
  label,
  onClick,
  ...tile
}: ComponentProps<typeof Tile> & { label: string; onClick: () => void }) => (
  <button type="button" onClick={onClick}>
    <Tile {...tile} />
    {label}
  </button>
);

export const NewWorkButtons = ({ onPick }: { onPick: (work: NewWork) => void }) => (
  <>
    <StartButton {...documentKindTiles.exam} label="Soạn đề" onClick={() => onPick("exam")} />
    <StartButton {...documentKindTiles.lesson} label="Soạn bài dạy" onClick={() => onPick("teach")} />
  </>
);

/** What it creates opens on its setup. */
export function NewWorkDialog({
  work,
  projectId,
  prefill,
  onClose,
}: {
  work: NewWork;
  /** Null: the teacher chooses one, or a new one is made. */
  projectId: string | null;
  prefill?: NewTeachPrefill;
  onClose: () => void;
}) {
  function openSetup(kind: ArtifactKind, created: { projectId: string; artifactId: string }) {
    onClose();
    navigate(artifactRoute(kind, created.projectId, created.artifactId, { step: "setup" }));
  }
  return work === "exam" ? (
    <CreateExamDialog projectId={projectId} onCreated={(exam) => openSetup("exam", exam)} onCancel={onClose} />
  ) : (
    <NewTeachDialog
      projectId={projectId}
      prefill={prefill}
      onCreated={(made) => openSetup(made.kind, made)}
      onCancel={onClose}
    />
  );
}
