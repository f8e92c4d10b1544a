/*
 * Lists the latest conversations in the rail and lets the teacher reopen or delete one. The rows
 * come from a query tied to the "conversation" domain, while the assistant store says which
 * conversation is loaded and so which row is marked. Opening a row changes the route first, then
 * the conversation, then the panel if the screen needs it. Deleting goes through a dialog whose
 * target is the one piece of local state.
 */
import { useState } from "react";
import type { ConversationRow } from "#core/assistant/conversation.ts";
import { TitleText } from "../assistant/composer/OfferText.tsx";
import { type Chat, chatTitle, DeleteConversationDialog } from "../assistant/conversation/DeleteConversationDialog.tsx";
import { useAssistant } from "../assistant/store.ts";
import { classes } from "../kit/classes.ts";
import { IconButton } from "../kit/IconButton.tsx";
import { navigate } from "../shell/navigation.ts";
import { composerScreens, openRouteForConversation, type Route } from "../shell/routes.ts";
import { useCommandQuery } from "../shell/use-command-query.ts";

/**
 * Sent to the query as its limit; the list is not cut again when it is drawn.
 */
const railRecentCount = 8;

/** The conversations held last, wherever that was. A click returns to that place. */
export function RecentConversations({ route }: { route: Route }) {
  // Undefined while no conversation is loaded, and then no row is marked.
  const shownId = useAssistant((store) => store.detail?.conversation.id);
  const showConversation = useAssistant((store) => store.showConversation);
  const setPanel = useAssistant((store) => store.setPanel);
  const { data } = useCommandQuery(
    "listRecentConversations",
    { limit: railRecentCount },
    { domains: ["conversation"] },
  );
  const [toDelete, setToDelete] = useState<Chat>();

  // A project's own page shows no conversation, although the assistant has one at hand.
  const showsChat = route.screen !== "project" || route.params.chat === "1";
  // On a project's page a row is marked only if the route carries `chat` as "1"; on other screens
  // the loaded conversation counts.
  const currentId = showsChat ? shownId : undefined;

  // A conversation without a project opens at home. One with a project goes where its stored route
  // leads, and a missing route is passed on as null.
  function open({ id, projectId, route: stored }: ConversationRow) {
    const target: Route =
      projectId === null ? { screen: "home", params: {} } : openRouteForConversation(stored ?? null, projectId);
    navigate(target);
    showConversation(projectId, id);
    // Screens outside `composerScreens` show the chat in the panel, so a collapsed panel would
    // hide what was just opened.
    if (!composerScreens.has(target.screen)) setPanel("open");
  }

  // An open dialog keeps the section mounted even when the list is empty. Otherwise deleting the
  // last conversation could remove the dialog before it calls `onDone`.
  if (!data?.rows.length && !toDelete) return null;
  return (
    <section className="lx-rail__recent">
      <h2 id="lx-rail-recent" className="lx-rail__group">
        Gần đây
      </h2>
      <ul aria-labelledby="lx-rail-recent">
        {data?.rows.map((row) => {
          const title = chatTitle(row);
          const isCurrent = row.id === currentId;
          return (
            <li key={row.id} className="lx-rail__recent-row">
              <button
                type="button"
                className={classes("lx-rail__recent-item", isCurrent && "lx-rail__active")}
                aria-current={isCurrent || undefined}
                title={title}
                onClick={() => open(row)}
              >
                <span className={classes("lx-rail__dot", row.projectId !== null && "lx-rail__dot--project")} />
                <span className="lx-rail__recent-title">
                  <TitleText text={title} />
                </span>
              </button>
              <IconButton icon="trash" label={`Xoá đoạn chat ${title}`} onClick={() => setToDelete(row)} />
            </li>
          );
        })}
      </ul>
      {toDelete && (
        <DeleteConversationDialog
          chat={toDelete}
          onDone={() => setToDelete(undefined)}
          onCancel={() => setToDelete(undefined)}
        />
      )}
    </section>
  );
}
