// @vitest-environment jsdom
import { cleanup, render, screen, waitFor, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterEach, expect, test, vi } from "vitest";
import type { ProjectRow } from "#core/app/project.ts";
import type { ResearchReport } from "#core/assistant/research.ts";
import { useAssistant } from "../../assistant/store.ts";
import type { NewTeachPrefill } from "../../teach/NewTeachDialog.tsx";
import { WithAssistant } from "../../testing/assistant.tsx";
import { installFakeBridge, refusal } from "../../testing/fake-bridge.ts";
import { fakeProject, projectHandlers } from "../../testing/fake-projects.ts";
import { ResearchScreen } from "./ResearchScreen.tsx";

vi.mock("../home/lazy-dialogs.ts", () => ({
  NewTeachDialog: ({ prefill }: { prefill: NewTeachPrefill }) => <output>{prefill.tenBai}</output>,
}));
afterEach(cleanup);

const SentLabels = () =>
  useAssistant(({ sentItems }) => sentItems).map(({ id, label }) => <data key={id}>{label}</data>);
const SentFacts = () =>
  useAssistant(({ sentItems }) => sentItems).flatMap(({ facts }) =>
    facts.map(({ id, text }) => <data key={id}>{text}</data>),
  );

async function openReport(changes: Partial<ProjectRow>, tieuDe = "Pha sáng") {
  const project = fakeProject(1, changes);
  const { id, createdAt, updatedAt } = fakeProject(2);
  const nguon = ["Lục lạp", ""].map((trich, at) => ({ ma: `${id}:p1:b${at}`, ten: "sgk.pdf", trich }));
  const body = { tieuDe: "Không hiện", muc: [{ tieuDe, doan: ["Ở **tilacoit** [1]."] }], nguon };
  const report: ResearchReport = {
    id,
    projectId: project.id,
    title: "a".repeat(150),
    report: body,
    kieu: "phieu_hoc_tap",
    createdAt,
    updatedAt,
  };
  const bridge = installFakeBridge({
    ...projectHandlers([project], () => {}),
    getResearch: () => report,
    researchToDocument: () => ({ documentId: id }),
  });
  render(
    <>
      <ResearchScreen route={{ screen: "research", params: { id: project.id, researchId: id } }} />
      <SentLabels />
      <SentFacts />
    </>,
    {
      wrapper: WithAssistant,
    },
  );
  await screen.findByText("Phiếu học tập");
  return { bridge, project, report };
}

test("a report lists its sources, and hands as much of its title to a new deck as fits there", async () => {
  await openReport({ level: "k12" });
  expect(screen.getAllByRole("listitem").map((source) => source.textContent)).toEqual([
    'sgk.pdf: "Lục lạp"',
    "sgk.pdf",
  ]);
  await userEvent.click(await screen.findByRole("button", { name: "Tạo slide từ báo cáo" }));
  await screen.findByText("a".repeat(120));
});

test("a question on its screen takes the report's own words along, section by section", async () => {
  await openReport({});
  await screen.findByText("Báo cáo đang mở · Pha sáng");
  screen.getByText("Ở **tilacoit** [1].");
});

test("a long project name is clipped for the assistant, and titles are typeset", async () => {
  await openReport({ name: "b".repeat(200) }, "Khí $O_2$");
  await screen.findByText(`${"b".repeat(119)}…`);
  expect(document.querySelectorAll("nav .katex, h2 .katex")).toHaveLength(2);
});

test("a new name is shown, and stands in its dialog, before the report is read again", async () => {
  const { bridge, report } = await openReport({});
  bridge.handlers.getResearch = () => new Promise(() => {});
  bridge.handlers.renameResearch = ({ title }) => ({ ...report, title });
  const rename = () => userEvent.click(screen.getByRole("button", { name: "Đổi tên" }));
  await rename();
  await userEvent.clear(screen.getByRole("textbox"));
  await userEvent.keyboard("Quang hợp{Enter}");
  await rename();
  expect(screen.getByRole<HTMLInputElement>("textbox").value).toBe("Quang hợp");
});

test.each<Partial<ProjectRow>>([{ level: "course" }, { status: "archived" }])(
  "in a project with %o it makes no slides, but can be deleted",
  async (changes) => {
    const { bridge, project } = await openReport(changes);
    bridge.handlers.deleteResearch = () => Promise.reject(refusal("STORE_FAILED"));
    await userEvent.click(screen.getByRole("button", { name: "Xoá" }));
    const confirm = () => userEvent.click(within(screen.getByRole("dialog")).getByRole("button", { name: "Xoá" }));
    await confirm();
    await screen.findByRole("alert");
    expect(screen.queryByText("Tạo slide từ báo cáo")).toBeNull();
    bridge.handlers.deleteResearch = () => ({ deleted: true });
    await confirm();
    await waitFor(() => expect(location.hash).toBe(`#/projects/${project.id}`));
  },
);
