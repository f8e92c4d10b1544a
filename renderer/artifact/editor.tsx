/** What the frames of the exam, lesson and deck editors are made of. */
import "./editor.css";
import { type ReactNode, useEffect, useRef } from "react";
import type { ShownVersion, VersionSummary } from "#core/artifact/view.ts";
import { Button } from "../kit/Button.tsx";
import { EmptyState } from "../kit/EmptyState.tsx";
import { Loading } from "../kit/Loading.tsx";
import { Select } from "../kit/Select.tsx";
import { focusIfIdle, isFocusLost } from "../shell/focus.ts";
import { navigate } from "../shell/navigation.ts";
import { projectRoute } from "../shell/routes.ts";
import type { QueryError } from "../shell/use-command-query.ts";
import { appTexts } from "../texts/app-texts.ts";
import { versionSourceLabels, versionStatusLabels } from "../texts/exam-labels.ts";

/** What is gone must not stay on the screen; a read that merely failed leaves the teacher's work where it is. */
export const isGone = (error: QueryError | undefined) =>
  error?.code === "ARTIFACT_NOT_FOUND" || error?.code === "VERSION_NOT_FOUND";

/** Stands in an editor's place while it has no version to show. The children tell of any other failure. */
export const UnopenedEditor = ({
  title,
  projectId,
  error,
  goneText,
  onNewest,
  children,
}: {
  title: string;
  projectId: string;
  error: QueryError | undefined;
  goneText: string;
  onNewest: () => void;
  children: ReactNode;
}) => (
  <div className="lx-page lx-stack">
    <h1 ref={focusIfIdle} tabIndex={-1}>
      {title}
    </h1>
    {!error && <Loading />}
    {error?.code === "ARTIFACT_NOT_FOUND" && (
      <EmptyState
        sentence={goneText}
        action={<Button onClick={() => navigate(projectRoute(projectId))}>Về dự án</Button>}
      />
    )}
    {error?.code === "VERSION_NOT_FOUND" && (
      <EmptyState sentence={appTexts.versionGone} action={<Button onClick={onNewest}>Về phiên bản hiện hành</Button>} />
    )}
    {children}
  </div>
);

export const versionLine = ({ seq, source }: ShownVersion) => `v${seq} · ${versionSourceLabels[source]}`;

/** An older version gets an editor of its own: what goes on in that of the newest is no change of it. */
export const editorKey = ({ current, id }: ShownVersion) => (current ? "newest" : id);

/** The newest version is chosen as null: the screen then follows whichever is the newest. */
export const VersionSelect = ({
  versions,
  shown,
  onChange,
}: {
  versions: VersionSummary[];
  shown: ShownVersion;
  onChange: (versionId: string | null) => void;
}) => (
  <Select
    label="Phiên bản"
    value={shown.id}
    options={versions.map(({ id, seq, status }) => ({ value: id, label: `v${seq} · ${versionStatusLabels[status]}` }))}
    onChange={({ target }) => onChange(target.value === versions[0]!.id ? null : target.value)}
  />
);

/**
 * What held the focus often goes with the step, the job or the dialog. After a change of `state` the title takes it,
 * after a change of step the element that `preferred` selects, or the step's button. Answers the reference for the
 * editor's element.
 */
export function useEditorFocus(step: string, state: string, preferred?: string) {
  const root = useRef<HTMLDivElement>(null);
  const find = (selector: string) => root.current!.querySelector<HTMLElement>(selector);
  const shown = useRef({ step, state: "" });
  useEffect(() => {
    const before = shown.current;
    shown.current = { step, state };
    if (before.step !== step && (isFocusLost() || document.activeElement?.matches(":disabled"))) {
      ((preferred && find(preferred)) || find('[aria-current="step"]') || find("[data-step-heading]"))?.focus();
    }
    if (before.state !== state) focusIfIdle(find("h1"));
  });
  return root;
}
