/** Everything that a project holds, the newest first, under what the teacher has pinned. */
import "./WorkspaceList.css";
import { type ReactNode, useState } from "react";
import type { ProjectRow } from "#core/app/project.ts";
import { TitleText } from "../../assistant/composer/OfferText.tsx";
import { type Chat, DeleteConversationDialog } from "../../assistant/conversation/DeleteConversationDialog.tsx";
import { useAssistant } from "../../assistant/store.ts";
import { EmptyState } from "../../kit/EmptyState.tsx";
import { ErrorState } from "../../kit/ErrorState.tsx";
import { IconButton } from "../../kit/IconButton.tsx";
import { Icon } from "../../kit/icons.tsx";
import { Loading } from "../../kit/Loading.tsx";
import { Pill } from "../../kit/Pill.tsx";
import { navigate } from "../../shell/navigation.ts";
import { useCommandQuery } from "../../shell/use-command-query.ts";
import { RelativeTime } from "../../texts/dates.ts";
import { errorMessage } from "../../texts/error-messages.ts";
import { versionStatusLabels } from "../../texts/exam-labels.ts";
import {
  type WorkspaceItem,
  workspaceEmptyTexts,
  workspaceItemIcons,
  workspaceItemLabels,
  workspaceItems,
} from "./items.ts";

export function WorkspaceList({
  project,
  pinnedKeys,
  onPin,
}: {
  project: ProjectRow;
  /** The newest pin first. */
  pinnedKeys: string[];
  onPin: (key: string, pinned: boolean) => void;
}) {
  const projectId = project.id;
  const isSchool = project.level === "k12";
  const exams = useCommandQuery("listExams", { projectId }, { domains: ["exams"], skip: !isSchool });
  const teach = useCommandQuery("listTeach", { projectId }, { domains: ["lessons"], skip: !isSchool });
  const reports = useCommandQuery("listResearch", { projectId }, { domains: ["projects"] });
  const chats = useCommandQuery("listConversations", { projectId }, { domains: ["conversation"] });
  const showConversation = useAssistant((store) => store.showConversation);
  const [now] = useState(() => new Date());
  const [deleting, setDeleting] = useState<Chat | null>(null);

  const queries = isSchool ? [exams, teach, reports, chats] : [reports, chats];
  const unanswered = queries.filter(({ data }) => !data);
  const failure = unanswered.find(({ error }) => error)?.error;
  const items = workspaceItems(projectId, {
    exams: exams.data?.rows,
    teach: teach.data?.rows,
    reports: reports.data?.rows,
    chats: chats.data?.rows,
  });
  const pinned = pinnedKeys.flatMap((key) => items.find((item) => item.key === key) ?? []);
  const recent = items.filter(({ key }) => !pinnedKeys.includes(key));

  function open({ chatId, route }: WorkspaceItem) {
    if (chatId !== undefined) showConversation(projectId, chatId);
    navigate(route);
  }

  const list = (shown: WorkspaceItem[], isPinned: boolean) => (
    <ul>
      {shown.map((item) => {
        const { key, kind, title, draft, updatedAt, chatId } = item;
        return (
          <li key={key} className={`lx-items__row lx-items__row--${kind}`}>
            <button type="button" className="lx-items__open" title={title} onClick={() => open(item)}>
              <Icon name={workspaceItemIcons[kind]} size={18} />
              <span className="ui-unseen">{workspaceItemLabels[kind]}</span>{" "}
              <span className="lx-items__title ui-cut">
                <TitleText text={title} />
              </span>{" "}
              {isPinned && <Icon name="pin" size={14} label="Đã ghim" />}
              {draft && <Pill tone="warn">{versionStatusLabels.draft}</Pill>}{" "}
              <time dateTime={updatedAt}>{RelativeTime(updatedAt, now)}</time>
            </button>
            <div className="lx-items__tools">
              {chatId !== undefined && (
                <IconButton
                  icon="trash"
                  label={`Xoá đoạn chat ${title}`}
                  onClick={() => setDeleting({ id: chatId, projectId, title })}
                />
              )}
              <IconButton
                icon="pin"
                label={`${isPinned ? "Bỏ ghim" : "Ghim"} ${title}`}
                onClick={() => onPin(key, !isPinned)}
              />
            </div>
          </li>
        );
      })}
    </ul>
  );

  function recentView() {
    if (recent.length > 0) return list(recent, false);
    if (items.length > 0) return <p className="lx-items__none">Mọi mục của dự án đều đã ghim.</p>;
    if (unanswered.length > 0) return !failure && <Loading />;
    return (
      <EmptyState sentence={workspaceEmptyTexts[project.status === "archived" ? "none" : isSchool ? "start" : "ask"]} />
    );
  }

  return (
    <section className="lx-items" aria-label="Tài liệu và đoạn chat của dự án">
      {pinned.length > 0 && <Group title="Đã ghim">{list(pinned, true)}</Group>}
      <Group title="Gần đây">
        {failure && (
          <ErrorState
            message={errorMessage(failure.code, failure)}
            onRetry={() => {
              for (const { reload } of queries) reload();
            }}
          />
        )}
        {recentView()}
      </Group>
      {deleting && (
        <DeleteConversationDialog chat={deleting} onDone={() => setDeleting(null)} onCancel={() => setDeleting(null)} />
      )}
    </section>
  );
}

const Group = ({ title, children }: { title: string; children: ReactNode }) => (
  <fieldset aria-label={title}>
    <h2>{title}</h2>
    {children}
  </fieldset>
);
