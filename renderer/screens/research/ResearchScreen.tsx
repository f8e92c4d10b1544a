/** An answer of the assistant that the teacher kept: to read, to rename, and to make slides from. */
import "../../artifact/editor.css";
import { useState } from "react";
import type { ProjectRow } from "#core/app/project.ts";
import { type ContextItem, ITEM_LABEL_MAX, ITEM_MAX_FACTS, REPORT_ITEM } from "#core/assistant/context.ts";
import { CONTEXT_MAX_ITEMS } from "#core/assistant/input.ts";
import { RESEARCH_TITLE_MAX, type ResearchReport, type ResearchSection } from "#core/assistant/research.ts";
import { truncateText } from "#core/base/plain-text.ts";
import { TEN_BAI_MAX } from "#core/teach/setup.ts";
import { holdsTex, TitleText } from "../../assistant/composer/OfferText.tsx";
import { clipText, projectLoadingScreenContext, spreadFact } from "../../assistant/screen-contexts.ts";
import { type ScreenContext, usePublishScreenContext } from "../../assistant/store.ts";
import { Banner } from "../../kit/Banner.tsx";
import { Button } from "../../kit/Button.tsx";
import { ConfirmDialog } from "../../kit/ConfirmDialog.tsx";
import { DocumentBar } from "../../kit/DocumentBar.tsx";
import { Input } from "../../kit/Input.tsx";
import { Loading } from "../../kit/Loading.tsx";
import { callCommand } from "../../shell/bridge.ts";
import { focusIfIdle } from "../../shell/focus.ts";
import { navigate } from "../../shell/navigation.ts";
import { projectRoute, type Route } from "../../shell/routes.ts";
import { useCommandAction, useUntouched } from "../../shell/use-command-action.ts";
import { useCommandQuery } from "../../shell/use-command-query.ts";
import { errorMessage } from "../../texts/error-messages.ts";
import { NewWorkDialog } from "../home/new-work.tsx";
import { researchKindName } from "../workspace/items.ts";
import { ReportArticle } from "./ReportArticle.tsx";

export function ResearchScreen({ route: { params } }: { route: Route }) {
  const projectId = params.id!;
  const research = useCommandQuery("getResearch", { id: params.researchId! }, { domains: ["projects"] });
  const { data: report, error, show } = research;
  const project = useCommandQuery("getProject", { id: projectId }, { domains: ["projects"] }).data?.project;
  usePublishScreenContext(researchScreenContext(projectId, project, report));

  if (report) return <Report report={report} project={project} onRenamed={show} />;
  return (
    <div className="lx-page lx-stack">
      <h1 ref={focusIfIdle} tabIndex={-1}>
        Báo cáo nghiên cứu
      </h1>
      {error ? <Banner tone="error">{errorMessage(error.code)}</Banner> : <Loading />}
    </div>
  );
}

/** Without the excerpts of its sources: these may have been marked "not for AI" since. */
const sectionItem = ({ tieuDe, doan }: ResearchSection, at: number): ContextItem => ({
  id: `${REPORT_ITEM}${at + 1}`,
  label: clipText(`Báo cáo đang mở · ${tieuDe}`, ITEM_LABEL_MAX),
  facts: spreadFact(`${REPORT_ITEM}muc${at + 1}`, doan.join("\n")).slice(0, ITEM_MAX_FACTS),
});

function researchScreenContext(projectId: string, project?: ProjectRow, report?: ResearchReport): ScreenContext {
  const context = {
    ...projectLoadingScreenContext(projectId),
    report: true,
    crumb: report && researchKindName(report.kieu),
  };
  if (!project) return context;
  const { id, name, aiOff, status, level } = project;
  const sections = report?.report.muc.slice(0, CONTEXT_MAX_ITEMS - 1).map(sectionItem) ?? [];
  return {
    ...context,
    project: { id, name, aiOff, archived: status === "archived", level },
    items: aiOff ? [] : [{ id: `project.${id}`, label: clipText(name, ITEM_LABEL_MAX), facts: [] }, ...sections],
  };
}

function Report({
  report,
  project,
  onRenamed,
}: {
  report: ResearchReport;
  project?: ProjectRow;
  onRenamed: (report: ResearchReport) => void;
}) {
  const { id, projectId, title } = report;
  const [dialog, setDialog] = useState<"rename" | "delete" | "deck" | null>(null);
  const closeDialog = () => setDialog(null);
  const { busy, error, run } = useCommandAction((code) => errorMessage(code));

  async function rename(title: string) {
    const reply = await run(() => callCommand("renameResearch", { id, title }));
    if (reply?.ok) onRenamed(reply.data);
    return reply?.ok;
  }
  async function remove() {
    if ((await run(() => callCommand("deleteResearch", { id })))?.ok) navigate(projectRoute(projectId));
  }
  async function makeDeck() {
    if ((await run(() => callCommand("researchToDocument", { id })))?.ok) setDialog((open) => open ?? "deck");
  }

  return (
    <div className="lx-editor">
      <div className="lx-editor__head">
        <DocumentBar
          kind="research"
          title={holdsTex(title) ? <TitleText text={title} /> : title}
          titleRef={focusIfIdle}
          meta={researchKindName(report.kieu)}
          tools={
            <>
              <Button variant="ghost" onClick={() => setDialog("rename")}>
                Đổi tên
              </Button>
              <Button variant="ghost" onClick={() => setDialog("delete")}>
                Xoá
              </Button>
            </>
          }
          primary={
            project?.level === "k12" &&
            project.status !== "archived" && (
              <Button leftIcon="lesson" busy={busy} onClick={makeDeck}>
                Tạo slide từ báo cáo
              </Button>
            )
          }
        />
      </div>
      <div className="lx-editor__outcome">{error && <Banner tone="error">{error}</Banner>}</div>
      <div className="lx-editor__body">
        <ReportArticle body={report.report} />
      </div>
      {dialog === "rename" && <RenameDialog title={title} busy={busy} onRename={rename} onCancel={closeDialog} />}
      {dialog === "delete" && (
        <ConfirmDialog
          title="Xoá báo cáo?"
          message={`Báo cáo "${title}" sẽ bị xoá khỏi dự án.`}
          confirmLabel="Xoá"
          tone="danger"
          busy={busy}
          onConfirm={remove}
          onCancel={closeDialog}
        />
      )}
      {dialog === "deck" && (
        <NewWorkDialog
          work="teach"
          projectId={projectId}
          prefill={{ kind: "deck", tenBai: truncateText(title, TEN_BAI_MAX), prefilled: ["tenBai"] }}
          onClose={closeDialog}
        />
      )}
    </div>
  );
}

function RenameDialog({
  title,
  busy,
  onRename,
  onCancel,
}: {
  title: string;
  busy: boolean;
  onRename: (title: string) => Promise<boolean | undefined>;
  onCancel: () => void;
}) {
  const [draft, setDraft] = useState(title);
  const name = draft.trim();
  const isUntouched = useUntouched(draft);
  async function save() {
    if ((await onRename(name)) && isUntouched()) onCancel();
  }
  return (
    <ConfirmDialog
      title="Đổi tên báo cáo"
      message={null}
      confirmLabel="Lưu"
      busy={busy}
      confirmDisabled={name === ""}
      onConfirm={save}
      onCancel={onCancel}
    >
      <form
        onSubmit={(event) => {
          event.preventDefault();
          if (name !== "") save();
        }}
      >
        <Input
          label="Tên báo cáo"
          maxLength={RESEARCH_TITLE_MAX}
          value={draft}
          onChange={({ target }) => setDraft(target.value)}
        />
      </form>
    </ConfirmDialog>
  );
}
