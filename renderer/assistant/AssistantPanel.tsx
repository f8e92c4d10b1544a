/** The assistant beside a document: a narrow rail, a side panel, or spread over the whole sheet. */
import "./AssistantPanel.css";
import { type ReactNode, useEffect, useRef, useState } from "react";
import { AiOrb } from "../kit/AiOrb.tsx";
import { Button } from "../kit/Button.tsx";
import { IconButton } from "../kit/IconButton.tsx";
import { isComposingKey } from "../shell/key-guards.ts";
import { useIsTeacherPresent } from "../shell/presence.ts";
import { assistantTexts } from "../texts/assistant-texts.ts";
import { AssistantComposer } from "./composer/AssistantComposer.tsx";
import { ContextChips } from "./composer/ContextChips.tsx";
import { ConversationLog } from "./conversation/ConversationLog.tsx";
import { useHistoryView } from "./conversation/history-view.tsx";
import { isRunningCall } from "./state/live-calls.ts";
import { type AssistantActions, type PanelState, useAssistant } from "./store.ts";

/** `sidebar` is the frame's rail, which the panel can call up. */
export function AssistantPanel({
  actions,
  sidebar,
}: {
  /**
   * Handed on to the conversation log; the collapsed rail has no use for it and doesn't receive
   * it.
   */
  actions: AssistantActions;
  sidebar: { open: boolean; toggle: () => void };
}) {
  // One store value picks the form: "collapsed" gives the rail, while "open" and "expanded" both
  // give OpenPanel.
  const panel = useAssistant((store) => store.panel);
  const working = useAssistant(({ live }) => isRunningCall(live));
  // Has to live here, above the early return: this component stays mounted while the rail and the
  // open panel replace each other, so it can remember the form before the change.
  useFocusAfterChange(panel);

  // Built once and passed to both forms, so the rail and the panel header offer the same toggle
  // with the same pressed state.
  const sidebarButton = (
    <IconButton icon="sidebar" label="Mở thanh bên" aria-pressed={sidebar.open} onClick={sidebar.toggle} />
  );
  if (panel === "collapsed") return <CollapsedPanel {...{ sidebarButton, working }} />;
  // Expanding only changes a prop of the same component, so its state, such as an opened history,
  // survives the switch. Collapsing unmounts it and that state goes.
  return <OpenPanel {...{ actions, sidebarButton, working }} expanded={panel === "expanded"} />;
}

/**
 * Looks the button up by its data-lx-focus mark, and does nothing when no element carries that
 * mark.
 */
const focusMarked = (mark: string) => document.querySelector<HTMLElement>(`[data-lx-focus="${mark}"]`)?.focus();

/** The button that was pressed is gone; the one that leads back takes the focus. */
function useFocusAfterChange(panel: PanelState) {
  // Starts as the current form, so the first mount moves no focus.
  const before = useRef(panel);
  useEffect(() => {
    const was = before.current;
    // Stored before the early exit and the focusing, so the next change is compared with the form
    // that was last on screen.
    before.current = panel;
    if (was === panel) return;
    // The effect runs after the new form is in the DOM, so the marked button can be found. Going
    // from "collapsed" to "open" matches no branch, because the rail's own click asks for the
    // focus.
    if (panel === "collapsed") focusMarked("open-panel");
    else if (panel === "expanded") focusMarked("shrink-panel");
    else if (was === "expanded") focusMarked("expand-panel");
  }, [panel]);
}

type Frame = { sidebarButton: ReactNode; working: boolean };

function CollapsedPanel({ sidebarButton, working }: Frame) {
  const unread = useAssistant((store) => store.unread);
  const setPanel = useAssistant((store) => store.setPanel);
  const requestFocus = useAssistant((store) => store.requestFocus);
  // Hover and focus are tracked apart, so that losing one doesn't end the orb's animation while
  // the other still holds.
  const [hovered, setHovered] = useState(false);
  const [focused, setFocused] = useState(false);
  // The focus comes here when the panel is put away, and may stay for hours.
  const isInviting = useIsTeacherPresent() && (hovered || focused);
  return (
    <aside className="lx-as-rail" aria-label={assistantTexts.name}>
      {sidebarButton}
      <button
        type="button"
        className="lx-as-rail__orb"
        aria-label="Mở trợ lý"
        title="Mở trợ lý"
        data-lx-focus="open-panel"
        onPointerEnter={() => setHovered(true)}
        onPointerLeave={() => setHovered(false)}
        onFocus={() => setFocused(true)}
        onBlur={() => setFocused(false)}
        onClick={() => {
          setPanel("open");
          // Opening from the rail isn't covered by useFocusAfterChange, so the request goes
          // through the store.
          requestFocus();
        }}
      >
        <AiOrb size="md" playing={working || isInviting} />
        {unread && <span className="lx-as-rail__dot" />}
      </button>
      <p className="ui-unseen" role="status">
        {unread && "Có câu trả lời mới"}
      </p>
    </aside>
  );
}

function OpenPanel({
  actions,
  sidebarButton,
  working,
  expanded,
}: Frame & { actions: AssistantActions; expanded: boolean }) {
  const setPanel = useAssistant((store) => store.setPanel);
  const newConversation = useAssistant((store) => store.newConversation);
  // A null conversationId means that nothing has been started yet, and brings up the invitation
  // above the composer.
  const isNew = useAssistant(({ conversationId }) => conversationId === null);
  // While history.view is set it takes the place of the conversation log, so whatever should show
  // the log has to close the history first. Sending a message does so too.
  const history = useHistoryView();

  // On the window, where a key arrives last: a dialog or a menu has had its turn.
  useEffect(() => {
    // Escape is listened for only while expanded; the cleanup drops the listener on shrinking or
    // unmounting.
    if (!expanded) return;
    function shrink(event: KeyboardEvent) {
      // A key that something else has handled, or that belongs to text composition, must not
      // shrink the panel.
      if (event.key !== "Escape" || event.defaultPrevented || isComposingKey(event)) return;
      // Marks the key as used, for any later listener that checks defaultPrevented as this one
      // does.
      event.preventDefault();
      setPanel("open");
    }
    addEventListener("keydown", shrink);
    return () => removeEventListener("keydown", shrink);
  }, [expanded, setPanel]);

  return (
    <aside className="lx-as-panel" aria-label={`${assistantTexts.name}${expanded ? ", mở rộng toàn màn" : ""}`}>
      <header className="lx-as-panel__head">
        {sidebarButton}
        <AiOrb size="sm" playing={working} />
        <p className="lx-as-panel__title">
          <b className="ui-cut">{assistantTexts.name}</b>
          <small className="ui-cut">{assistantTexts.motto}</small>
        </p>
        <IconButton
          icon="chat-new"
          label="Cuộc trò chuyện mới"
          onClick={() => {
            // Without this the history would keep covering the log of the new conversation.
            history.close();
            newConversation();
          }}
        />
        {history.button}
        {expanded ? (
          <Button
            variant="ghost"
            size="sm"
            leftIcon="collapse"
            data-lx-focus="shrink-panel"
            onClick={() => setPanel("open")}
          >
            Thu về panel
          </Button>
        ) : (
          <IconButton
            icon="expand"
            label="Mở rộng toàn màn"
            data-lx-focus="expand-panel"
            onClick={() => setPanel("expanded")}
          />
        )}
        <IconButton icon="chevron-left" label="Thu gọn panel" onClick={() => setPanel("collapsed")} />
      </header>
      <ContextChips />
      {history.view ?? <ConversationLog actions={actions} surface="panel" />}
      {isNew && (
        <p className="lx-as-panel__empty">
          <AiOrb size="md" playing={false} />
          {assistantTexts.invitation}
        </p>
      )}
      <AssistantComposer variant="panel" onSend={history.close} />
    </aside>
  );
}
