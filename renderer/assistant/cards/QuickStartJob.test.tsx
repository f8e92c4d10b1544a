// @vitest-environment jsdom
import { cleanup, render, waitFor } from "@testing-library/react";
import { afterEach, expect, test, vi } from "vitest";
import { examSetup } from "#core/testing/exam.ts";
import { WithAssistant } from "../../testing/assistant.tsx";
import { type FakeHandlers, installFakeBridge, refusal } from "../../testing/fake-bridge.ts";
import { fakeExam, fakeJob } from "../../testing/fake-exam.ts";
import { fakeDeck, revised } from "../../testing/fake-teach.ts";
import { QuickStartJob } from "./QuickStartJob.tsx";

afterEach(cleanup);

const { id: artifactId, projectId } = fakeExam().artifact;
const TEMPLATE_ID = "00000000-0000-4000-8000-0000000000aa";

async function quickStart(kind: "exam" | "deck", handlers: FakeHandlers) {
  const bridge = installFakeBridge(handlers);
  const onDone = vi.fn();
  render(<QuickStartJob start={{ kind, projectId, artifactId }} onDone={onDone} />, { wrapper: WithAssistant });
  await waitFor(() => expect(onDone).toHaveBeenCalledOnce());
  return { bridge, started: onDone.mock.lastCall![0] };
}

test("an exam without a matrix is left to its setup", async () => {
  const { started } = await quickStart("exam", { getExam: () => fakeExam({ setup: examSetup({ matrix: [] }) }) });
  expect([started, location.hash]).toEqual([false, `#/projects/${projectId}/exams/${artifactId}?step=setup`]);
});

test.each([
  ["gets the template used last", TEMPLATE_ID, true, 1],
  ["starts without one that was removed", artifactId, true, 0],
  ["starts without one that could not be saved", TEMPLATE_ID, false, 0],
])("a deck %s, and is noted in the conversation", async (_, last, saves, revisionsLater) => {
  const deck = fakeDeck({ slides: [] });
  const cost = { lower: null, upper: null };
  const steps = [{ skillId: "k12.deck2.outline" as const, calls: 1, tier: "standard" as const }];
  const { bridge, started } = await quickStart("deck", {
    getDeck: () => deck,
    listDeckTemplates: () => ({ items: [{ id: TEMPLATE_ID, ten: "Mẫu trường", mau: [], dung: 1 }], last }),
    saveDeckSetup: ({ setup }) => (saves ? revised(deck, { setup }) : Promise.reject(refusal("STORE_FAILED"))),
    estimateTeachJob: () => ({
      ...cost,
      parts: [{ ...cost, part: "deck", steps }],
      budgetRemaining: null,
      overBudget: false,
    }),
    startDeckJob: () => ({ jobId: fakeJob([]).id }),
    noteJobInChat: () => ({ conversationId: 1 }),
  });
  expect(started).toBe(true);
  expect(bridge.inputsOf("startDeckJob")).toMatchObject([{ revision: deck.version.revision + revisionsLater }]);
  expect(bridge.inputsOf("noteJobInChat")).toMatchObject([
    { loai: "deck", text: expect.stringMatching(/^Sinh slide · /) },
  ]);
});
