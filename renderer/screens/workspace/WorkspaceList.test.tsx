// @vitest-environment jsdom
import { cleanup, render, screen, within } from "@testing-library/react";
import { afterEach, expect, test } from "vitest";
import { WithAssistant } from "../../testing/assistant.tsx";
import { installFakeBridge, refusal } from "../../testing/fake-bridge.ts";
import { fakeProject, projectHandlers } from "../../testing/fake-projects.ts";
import { workspaceEmptyTexts } from "./items.ts";
import { WorkspaceList } from "./WorkspaceList.tsx";

afterEach(cleanup);

const titlesOf = (group: string) =>
  within(screen.getByRole("group", { name: group }))
    .getAllByRole("listitem")
    .map((row) => row.querySelector("button")!.title);

test("pins stand on top, the rest newest first; a list that fails hides no other", async () => {
  const project = fakeProject(1, { level: "k12" });
  const day = (n: number) => `2025-01-0${n}T00:00:00.000Z`;
  const chat = (id: number, title: string, messageCount = 1) => ({
    id,
    projectId: project.id,
    title,
    messageCount,
    createdAt: day(1),
    updatedAt: day(id),
  });
  installFakeBridge({
    ...projectHandlers([project], () => {}),
    listExams: () => ({
      rows: [{ artifactId: project.id, title: "Đề", status: "draft", seq: 1, questions: 0, updatedAt: day(2) }],
    }),
    listConversations: () => ({ rows: [chat(1, "Ghim"), chat(2, "Cùng lúc"), chat(3, " "), chat(4, "Trống", 0)] }),
    listTeach() {
      throw refusal("STORE_FAILED");
    },
  });
  render(<WorkspaceList project={project} pinnedKeys={["chat:9", "chat:1"]} onPin={() => {}} />, {
    wrapper: WithAssistant,
  });
  await screen.findByRole("alert");
  await screen.findByRole("group", { name: "Đã ghim" });
  expect(titlesOf("Đã ghim")).toEqual(["Ghim"]);
  expect(titlesOf("Gần đây")).toEqual(["Đoạn chat", "Đề", "Cùng lúc"]);
});

test("a project of another level is asked for no exams or lessons", async () => {
  const project = fakeProject(1, { level: "course", status: "active" });
  const bridge = installFakeBridge(projectHandlers([project], () => {}));
  render(<WorkspaceList project={project} pinnedKeys={[]} onPin={() => {}} />, { wrapper: WithAssistant });
  await screen.findByText(workspaceEmptyTexts.ask);
  expect(bridge.calls.map(({ command }) => command)).toEqual(["listResearch", "listConversations"]);
});
