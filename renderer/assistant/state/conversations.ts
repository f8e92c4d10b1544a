/**
 * Which conversation is current, and its messages. Each project is a scope, and the screens without one share the home
 * scope (null). A scope remembers its conversation; an answer to a question is applied only where it was asked.
 */
import { callCommand } from "../../shell/bridge.ts";
import type { LiveCalls } from "./live-calls.ts";
import type { StateCell } from "./state.ts";

export type Scope = string | null;

export function Conversations(state: StateCell, calls: LiveCalls) {
  /** Without an entry, a scope's latest conversation has not been looked up. */
  const current = new Map<Scope, number | null>([[null, null]]);
  /** Undefined while no screen speaks to the assistant. */
  let scope: Scope | undefined;
  /** Only the latest load is applied. */
  let loads = 0;

  /** Brings the state in line with the scopes and the calls. */
  function refresh() {
    const conversationId = scope === undefined ? undefined : current.get(scope);
    state.set({ conversationId, live: conversationId ? calls.latestOf(conversationId) : null });
  }

  async function loadConversation() {
    const load = ++loads;
    refresh();
    const id = state.get().conversationId;
    if (!id) return state.set({ detail: null });

    const reply = await callCommand("getConversation", { id });
    if (load !== loads || scope === undefined) return;
    if (reply.ok) {
      if (reply.data.liveCallId !== null) calls.begin(reply.data.liveCallId, id);
      state.set({ detail: reply.data });
      refresh();
    } else if (reply.code === "CONVERSATION_NOT_FOUND") await show(scope, null);
  }

  /** Resolves when the conversation is loaded, or need not be. */
  async function show(where: Scope, id: number | null) {
    current.set(where, id);
    if (where === scope) await loadConversation();
  }

  async function lookUpLatest(projectId: Scope) {
    const reply = await callCommand("latestConversation", { projectId });
    // Meanwhile the teacher may have left, or have chosen or begun a conversation here.
    if (scope !== projectId || current.has(projectId)) return;
    await show(projectId, (reply.ok && reply.data.conversation?.id) || null);
  }

  return {
    refresh,
    show,
    scope: () => scope,
    currentIn: (where: Scope) => current.get(where) ?? null,

    enter(next: Scope | undefined) {
      if (next === scope) return;
      scope = next;
      state.set({ detail: null });
      loadConversation();
      if (next !== undefined && !current.has(next)) lookUpLatest(next);
    },

    async reload() {
      if (state.get().conversationId) await loadConversation();
    },
  };
}
export type Conversations = ReturnType<typeof Conversations>;
