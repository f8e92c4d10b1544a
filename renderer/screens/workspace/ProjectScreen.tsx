import "./ProjectScreen.css";
import { type ComponentProps, useState } from "react";
import type { CommandReply } from "#core/base/errors.ts";
import type { CommandOutput } from "#core/commands.ts";
import { AssistantComposer } from "../../assistant/composer/AssistantComposer.tsx";
import { ContextChips } from "../../assistant/composer/ContextChips.tsx";
import { projectLoadingScreenContext, projectScreenContext } from "../../assistant/screen-contexts.ts";
import { useAssistant, usePublishScreenContext } from "../../assistant/store.ts";
import { Banner } from "../../kit/Banner.tsx";
import { Button } from "../../kit/Button.tsx";
import { EmptyState } from "../../kit/EmptyState.tsx";
import { ErrorState } from "../../kit/ErrorState.tsx";
import { IconButton } from "../../kit/IconButton.tsx";
import { Loading } from "../../kit/Loading.tsx";
import { Menu } from "../../kit/Menu.tsx";
import { Pill } from "../../kit/Pill.tsx";
import { callCommand } from "../../shell/bridge.ts";
import { focusIfIdle } from "../../shell/focus.ts";
import { navigate } from "../../shell/navigation.ts";
import type { Route } from "../../shell/routes.ts";
import { projectRoute } from "../../shell/routes.ts";
import { useCommandQuery } from "../../shell/use-command-query.ts";
import { appTexts } from "../../texts/app-texts.ts";
import { errorMessage } from "../../texts/error-messages.ts";
import { projectStatusLabels, screenLabels } from "../../texts/labels.ts";
import { onboardingTexts } from "../../texts/onboarding-texts.ts";
import { HomeChat, usePrepareChat } from "../home/lazy-chat.ts";
import { NewWorkButtons, NewWorkDialog } from "../home/new-work.tsx";
import { DeleteProjectDialog } from "../projects/DeleteProjectDialog.tsx";
import { noteProjectDeleted } from "../projects/list.ts";
import { MoreDots } from "../projects/MoreDots.tsx";
import { ProjectCover } from "../projects/ProjectCover.tsx";
import { ActivityLogDialog } from "./ActivityLogDialog.tsx";
import { ProjectSidePanel } from "./side-panel/ProjectSidePanel.tsx";
import { WorkspaceList } from "./WorkspaceList.tsx";

const openProjectsList = () => navigate({ screen: "projects", params: {} });

/** One project: what it holds and the ways to make more, or its conversation over the whole page. */
export function ProjectScreen({ route }: { route: Route }) {
  const id = route.params.id!;
  const showsChat = route.params.chat === "1";
  const { data, error, reload } = useCommandQuery("getProject", { id }, { domains: ["projects"] });
  const activity = useCommandQuery("listProjectActivity", { id }, { domains: ["projects"] });
  const space = useCommandQuery("getProjectSpace", { id }, { domains: ["projects"] });
  const sources = useCommandQuery("listDocuments", { projectId: id }, { domains: ["documents", "projects"] });
  const documents = sources.data?.rows.some(({ blockCount }) => blockCount > 0);
  const context = data
    ? projectScreenContext({ project: data.project, activity: activity.data?.rows ?? [], documents })
    : projectLoadingScreenContext(id);
  usePublishScreenContext(showsChat ? { ...context, showsChat } : context);

  function reloadProject() {
    reload();
    activity.reload();
  }

  if (data && showsChat) {
    const lead = (
      <>
        <IconButton icon="chevron-left" label="Về trang dự án" onClick={() => navigate(projectRoute(id))} />
        <h1 className="ui-cut" title={data.project.name} tabIndex={-1}>
          {data.project.name}
        </h1>
      </>
    );
    return <HomeChat lead={lead} />;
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
        <Workspace
          {...data}
          space={space.data}
          onSpace={space.show}
          documents={sources.data?.rows.length ?? 0}
          reload={reloadProject}
        />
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

function Workspace({
  project,
  impact,
  reload,
  ...panel
}: CommandOutput<"getProject"> &
  Pick<ComponentProps<typeof ProjectSidePanel>, "space" | "onSpace" | "documents"> & { reload: () => void }) {
  const { id, name, status, isSample } = project;
  const isArchived = status === "archived";
  const showConversation = useAssistant((store) => store.showConversation);
  const [dialog, setDialog] = useState<"delete" | "exam" | "teach" | "log" | null>(null);
  const closeDialog = () => setDialog(null);
  const [failure, setFailure] = useState<string>();
  usePrepareChat();

  async function act<Data>(call: Promise<CommandReply<Data>>) {
    setFailure(undefined);
    const reply = await call;
    if (!reply.ok) setFailure(errorMessage(reply.code, reply));
    reload();
    return reply;
  }
  const toggleArchived = () => act(callCommand("setProjectArchived", { id, archived: !isArchived }));
  async function pin(key: string, pinned: boolean) {
    const reply = await act(callCommand("setProjectPinned", { id, key, pinned }));
    if (reply.ok) panel.onSpace(reply.data);
  }

  const toChat = () => navigate(projectRoute(id, { chat: true }));
  function openChat(conversationId: number) {
    showConversation(id, conversationId);
    toChat();
  }

  return (
    <>
      <header className="lx-workspace__head" data-tour={isSample ? "project-sample" : undefined}>
        <ProjectCover project={project} />
        <div className="lx-workspace__title">
          {/* A new one for each status: it takes the focus when the banner goes, and the button that was pressed in it. */}
          <h1 key={status} ref={focusIfIdle} tabIndex={-1}>
            {name}
          </h1>
          {isSample && <Pill tone="warn">{onboardingTexts.sample}</Pill>}
          {isArchived && <Pill tone="neutral">{projectStatusLabels.archived}</Pill>}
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
      <div className="lx-workspace__columns">
        <div className="lx-workspace__main">
          <div>
            <section aria-label="Trò chuyện trong dự án">
              <AssistantComposer variant="hero" fresh onSend={toChat} />
              <ContextChips />
            </section>
            {project.level === "k12" && !isArchived && (
              <fieldset className="lx-start" aria-label="Soạn mới trong dự án">
                <NewWorkButtons onPick={setDialog} />
              </fieldset>
            )}
          </div>
          <WorkspaceList project={project} pinnedKeys={panel.space?.pinned ?? []} onPin={pin} />
        </div>
        <aside aria-label="Thiết lập của dự án">
          <ProjectSidePanel {...panel} project={project} onOpenChat={openChat} />
        </aside>
      </div>
      {(dialog === "exam" || dialog === "teach") && (
        <NewWorkDialog work={dialog} projectId={id} onClose={closeDialog} />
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
