import "./ProjectScreen.css";
import { useEffect, useState } from "react";
import type { ArtifactKind } from "#core/artifact/record.ts";
import type { CommandReply } from "#core/base/errors.ts";
import type { CommandOutput } from "#core/commands.ts";
import { projectLoadingScreenContext, projectScreenContext } from "../../assistant/screen-contexts.ts";
import { usePublishScreenContext } from "../../assistant/store.ts";
import { Banner } from "../../kit/Banner.tsx";
import { Button } from "../../kit/Button.tsx";
import { documentKindTiles } from "../../kit/DocumentBar.tsx";
import { EmptyState } from "../../kit/EmptyState.tsx";
import { ErrorState } from "../../kit/ErrorState.tsx";
import { Loading } from "../../kit/Loading.tsx";
import { Menu } from "../../kit/Menu.tsx";
import { Pill } from "../../kit/Pill.tsx";
import { Tile } from "../../kit/Tile.tsx";
import { callCommand } from "../../shell/bridge.ts";
import { dateLabel } from "../../shell/dates.ts";
import { focusIfIdle } from "../../shell/focus.ts";
import { navigate } from "../../shell/navigation.ts";
import type { Route } from "../../shell/routes.ts";
import { artifactRoute } from "../../shell/routes.ts";
import { useCommandQuery } from "../../shell/use-command-query.ts";
import { NewTeachDialog } from "../../teach/NewTeachDialog.tsx";
import { appTexts } from "../../texts/app-texts.ts";
import { errorMessage } from "../../texts/error-messages.ts";
import { levelLabels, projectStatusLabels, screenLabels } from "../../texts/labels.ts";
import { onboardingTexts } from "../../texts/onboarding-texts.ts";
import { CreateExamDialog } from "../exam/CreateExamDialog.tsx";
import { DeleteProjectDialog } from "../projects/DeleteProjectDialog.tsx";
import { noteProjectDeleted } from "../projects/list.ts";
import { MoreDots } from "../projects/MoreDots.tsx";
import { ProjectCover } from "../projects/ProjectCover.tsx";
import { ActivityLogDialog } from "./ActivityLogDialog.tsx";
import { WorkspaceList } from "./WorkspaceList.tsx";

const openProjectsList = () => navigate({ screen: "projects", params: {} });

/** One project: what it holds, and the ways to make more. */
export function ProjectScreen({ route }: { route: Route }) {
  const id = route.params.id!;
  const { data, error, reload } = useCommandQuery("getProject", { id }, { domains: ["projects"] });
  useEffect(() => {
    // Puts the project first among the recent ones. That this failed is no news: the query says what is wrong.
    callCommand("openProject", { id });
  }, [id]);
  const activity = useCommandQuery("listProjectActivity", { id }, { domains: ["projects"] });
  const sources = useCommandQuery("listDocuments", { projectId: id }, { domains: ["documents", "projects"] });
  const documents = sources.data?.rows.some(({ blockCount }) => blockCount > 0);
  usePublishScreenContext(
    data
      ? projectScreenContext({ project: data.project, activity: activity.data?.rows ?? [], documents })
      : projectLoadingScreenContext(id),
  );

  function reloadProject() {
    reload();
    activity.reload();
  }

  return (
    <div className="lx-page lx-workspace">
      <Button
        variant="ghost"
        size="sm"
        leftIcon="chevron-left"
        className="lx-workspace__back"
        onClick={openProjectsList}
      >
        Tất cả dự án
      </Button>
      {data ? (
        <Workspace {...data} reload={reloadProject} />
      ) : (
        <>
          <h1 ref={focusIfIdle} tabIndex={-1}>
            {screenLabels.project}
          </h1>
          {!error && <Loading />}
          {error?.code === "PROJECT_NOT_FOUND" && (
            <EmptyState
              sentence={appTexts.projectGone}
              action={<Button onClick={openProjectsList}>Về danh sách dự án</Button>}
            />
          )}
          {error && error.code !== "PROJECT_NOT_FOUND" && (
            <ErrorState message={errorMessage(error.code, error)} onRetry={reload} />
          )}
        </>
      )}
    </div>
  );
}

function Workspace({ project, impact, reload }: CommandOutput<"getProject"> & { reload: () => void }) {
  const { id, name, status, isSample } = project;
  const isArchived = status === "archived";
  const space = useCommandQuery("getProjectSpace", { id }, { domains: ["projects"] });
  const [dialog, setDialog] = useState<"delete" | "exam" | "teach" | "log" | null>(null);
  const closeDialog = () => setDialog(null);
  const [failure, setFailure] = useState<string>();

  async function act(call: Promise<CommandReply<unknown>>) {
    setFailure(undefined);
    const reply = await call;
    if (!reply.ok) setFailure(errorMessage(reply.code, reply));
    reload();
  }
  const toggleArchived = () => act(callCommand("setProjectArchived", { id, archived: !isArchived }));
  const pin = (key: string, pinned: boolean) =>
    act(callCommand("setProjectPinned", { id, key, pinned })).then(space.reload);

  function openSetup(kind: ArtifactKind, created: { projectId: string; artifactId: string }) {
    closeDialog();
    navigate(artifactRoute(kind, created.projectId, created.artifactId, { step: "setup" }));
  }

  return (
    <>
      <header className="lx-workspace__head" data-tour={isSample ? "project-sample" : undefined}>
        <ProjectCover project={project} size="lg" />
        <div className="lx-workspace__about">
          <div className="lx-workspace__title">
            {/* A new one for each status: it takes the focus when the banner goes, and the button that was pressed in it. */}
            <h1 key={status} ref={focusIfIdle} tabIndex={-1}>
              {name}
            </h1>
            {isSample && <Pill tone="warn">{onboardingTexts.sample}</Pill>}
            {isArchived && <Pill tone="neutral">{projectStatusLabels.archived}</Pill>}
          </div>
          <p className="lx-workspace__facts">
            {levelLabels[project.level]} · Tạo {dateLabel(project.createdAt)} · Sửa lần cuối{" "}
            {dateLabel(project.updatedAt)}
          </p>
        </div>
        <Menu
          label={<MoreDots />}
          accessibleLabel={`Thao tác khác với ${name}`}
          items={[
            { id: "archive", label: isArchived ? "Bỏ lưu trữ" : "Lưu trữ", onSelect: toggleArchived },
            { id: "log", label: "Nhật ký hoạt động", onSelect: () => setDialog("log") },
            { id: "delete", label: "Xoá dự án", onSelect: () => setDialog("delete") },
          ]}
        />
      </header>
      {isArchived && (
        <Banner
          tone="info"
          action={
            <Button variant="secondary" size="sm" onClick={toggleArchived}>
              Bỏ lưu trữ
            </Button>
          }
        >
          {appTexts.archivedReadOnly}
        </Banner>
      )}
      {failure && <Banner tone="error">{failure}</Banner>}
      <div className="lx-workspace__main">
        {project.level === "k12" && !isArchived && (
          <fieldset className="lx-workspace__start" aria-label="Soạn mới trong dự án">
            <button type="button" onClick={() => setDialog("exam")}>
              <Tile {...documentKindTiles.exam} />
              Soạn đề
            </button>
            <button type="button" onClick={() => setDialog("teach")}>
              <Tile {...documentKindTiles.lesson} />
              Soạn bài dạy
            </button>
          </fieldset>
        )}
        <WorkspaceList project={project} pinnedKeys={space.data?.pinned ?? []} onPin={pin} />
      </div>
      {dialog === "exam" && (
        <CreateExamDialog projectId={id} onCreated={(exam) => openSetup("exam", exam)} onCancel={closeDialog} />
      )}
      {dialog === "teach" && (
        <NewTeachDialog projectId={id} onCreated={(work) => openSetup(work.kind, work)} onCancel={closeDialog} />
      )}
      {dialog === "log" && <ActivityLogDialog projectId={id} onClose={closeDialog} />}
      {dialog === "delete" && (
        <DeleteProjectDialog
          project={project}
          impact={impact}
          onCancel={closeDialog}
          onDeleted={() => {
            noteProjectDeleted();
            openProjectsList();
          }}
        />
      )}
    </>
  );
}
