import "./ProjectScreen.css";
import { useEffect, useState } from "react";
import type { ActivityRow } from "#core/app/project.ts";
import type { CommandOutput } from "#core/commands.ts";
import { projectLoadingScreenContext, projectScreenContext } from "../../assistant/screen-contexts.ts";
import { usePublishScreenContext } from "../../assistant/store.ts";
import { Banner } from "../../kit/Banner.tsx";
import { Button } from "../../kit/Button.tsx";
import { EmptyState } from "../../kit/EmptyState.tsx";
import { ErrorState } from "../../kit/ErrorState.tsx";
import { Loading } from "../../kit/Loading.tsx";
import { Menu } from "../../kit/Menu.tsx";
import { Pill } from "../../kit/Pill.tsx";
import { SettingsGroup } from "../../kit/Settings.tsx";
import { Table, TableCell, TableHead, TableRow } from "../../kit/Table.tsx";
import { callCommand } from "../../shell/bridge.ts";
import { dateLabel, dateTimeLabel } from "../../shell/dates.ts";
import { focusIfIdle } from "../../shell/focus.ts";
import { navigate } from "../../shell/navigation.ts";
import type { Route } from "../../shell/routes.ts";
import { useCommandQuery } from "../../shell/use-command-query.ts";
import { appTexts } from "../../texts/app-texts.ts";
import { errorMessage } from "../../texts/error-messages.ts";
import { activityActionLabels, levelLabels, projectStatusLabels, screenLabels } from "../../texts/labels.ts";
import { onboardingTexts } from "../../texts/onboarding-texts.ts";
import { DeleteProjectDialog } from "../projects/DeleteProjectDialog.tsx";
import { noteProjectDeleted } from "../projects/list.ts";
import { MoreDots } from "../projects/MoreDots.tsx";
import { ProjectCover } from "../projects/ProjectCover.tsx";
import { activityResultLabels } from "./items.ts";

const openProjectsList = () => navigate({ screen: "projects", params: {} });

/** One project: what it is, and what happened in it. */
export function ProjectScreen({ route }: { route: Route }) {
  const id = route.params.id!;
  const { data, error, reload } = useCommandQuery("getProject", { id }, { domains: ["projects"] });
  useEffect(() => {
    // Puts the project first among the recent ones. That this failed is no news: the query says what is wrong.
    callCommand("openProject", { id });
  }, [id]);
  usePublishScreenContext(data ? projectScreenContext(data) : projectLoadingScreenContext(id));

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
        <Workspace {...data} reload={reload} />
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
  const activity = useCommandQuery("listProjectActivity", { id }, { domains: ["projects"] });
  const [deleting, setDeleting] = useState(false);
  const [failure, setFailure] = useState<string>();

  async function toggleArchived() {
    setFailure(undefined);
    const reply = await callCommand("setProjectArchived", { id, archived: !isArchived });
    if (!reply.ok) setFailure(errorMessage(reply.code, reply));
    reload();
  }

  return (
    <>
      <header className="lx-workspace__head">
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
            { id: "delete", label: "Xoá dự án", onSelect: () => setDeleting(true) },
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
      {activity.data && (
        <SettingsGroup level={2} title="Nhật ký hoạt động">
          <ActivityTable rows={activity.data.rows} />
        </SettingsGroup>
      )}
      {deleting && (
        <DeleteProjectDialog
          project={project}
          impact={impact}
          onCancel={() => setDeleting(false)}
          onDeleted={() => {
            noteProjectDeleted();
            openProjectsList();
          }}
        />
      )}
    </>
  );
}

const ActivityTable = ({ rows }: { rows: ActivityRow[] }) => (
  <Table label="Nhật ký hoạt động của dự án" columns="180px 1fr 160px">
    <TableHead>
      {"Thời điểm"}
      {"Hành động"}
      {"Kết quả"}
    </TableHead>
    {rows.map((row) => (
      <TableRow key={row.id}>
        <TableCell>{dateTimeLabel(row.at)}</TableCell>
        <TableCell>{activityActionLabels[row.action]}</TableCell>
        <TableCell>{activityResultLabels[row.result]}</TableCell>
      </TableRow>
    ))}
  </Table>
);
