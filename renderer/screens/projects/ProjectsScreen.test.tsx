// @vitest-environment jsdom
import { act, cleanup, render, screen, waitFor, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterEach, beforeEach, expect, test } from "vitest";
import type { ProjectRow } from "#core/app/project.ts";
import { navigate, useRoute } from "../../shell/navigation.ts";
import { WithAssistant } from "../../testing/assistant.tsx";
import { installFakeBridge, refusal } from "../../testing/fake-bridge.ts";
import { fakeProject, projectHandlers } from "../../testing/fake-projects.ts";
import { ProjectsScreen } from "./ProjectsScreen.tsx";

afterEach(cleanup);
// The address outlives a test, so a filter left in it would narrow the next test's list.
beforeEach(() => navigate({ screen: "projects", params: {} }, { replace: true }));

/**
 * Reads the live route, so a filter that the screen writes to the address comes back to it as a
 * prop.
 */
const Screen = () => <ProjectsScreen route={useRoute()} />;

/**
 * Draws the screen over a fake store holding these projects and waits for the first answer. The
 * handlers get a callback that emits "projects", the domain that the list query listens to.
 */
async function openList(projects: ProjectRow[]) {
  const bridge = installFakeBridge();
  Object.assign(
    bridge.handlers,
    projectHandlers(projects, () => bridge.emit("projects")),
  );
  render(<Screen />, { wrapper: WithAssistant });
  // Without this wait, names() could run before there are cards to find.
  await waitFor(() => expect(screen.queryByText("Đang tải…")).toBeNull());
  const user = userEvent.setup();
  return {
    bridge,
    user,
    search: screen.getByRole<HTMLInputElement>("searchbox", { name: "Tìm dự án" }),
    // Reads the page anew at each call, in the order drawn, so it can be polled inside waitFor.
    names: () => screen.queryAllByRole("button", { name: /^Mở / }).map((card) => card.ariaLabel),
    async choose(project: string, action: string) {
      await user.click(screen.getByRole("button", { name: `Thao tác khác với ${project}` }));
      await user.click(screen.getByRole("menuitem", { name: action }));
    },
  };
}

/**
 * Shared by the tests, which pass copies to openList so that a change made by a handler cannot
 * leak into the next test.
 */
const maths = fakeProject(0, { name: "Toán 10A1" });
const physics = fakeProject(1, { name: "Vật lí 11" });
const course = fakeProject(2, { name: "Nhập môn Toán", level: "course" });

test("the search asks for every new word, keeps the other filters and follows the address", async () => {
  const { bridge, user, search, names } = await openList([{ ...maths }, { ...physics }, { ...course }]);
  // The chip's accessible name joins label and count: maths and physics are the 2. The course also
  // has "Toán" in its name, so its absence below shows that the level filter survives the typing.
  await user.click(screen.getByRole("button", { name: "Phổ thông 2" }));
  await user.type(search, "toan");
  await waitFor(() => expect(names()).toEqual(["Mở Toán 10A1"]));
  expect(location.hash).toBe("#/projects?level=k12&q=toan");

  const asked = bridge.inputsOf("listProjects").length;
  // Trailing spaces are trimmed from the query, which stays "toan", so nothing new is asked; the
  // field still shows them as typed.
  await user.type(search, "  ");
  expect(search.value).toBe("toan  ");
  expect(bridge.inputsOf("listProjects")).toHaveLength(asked);

  // A change of address that did not come from the field must empty it and lift the level filter
  // too.
  act(() => navigate({ screen: "projects", params: {} }));
  expect(search.value).toBe("");
  await waitFor(() => expect(names()).toHaveLength(3));
});

// In the second case the course is archived and the default filter lists active projects, so 2 of
// the 3 are searched.
test.each([
  ["without any project", [], "xyz", "Chưa có dự án nào trên máy này."],
  [
    "without a match",
    [maths, physics, { ...course, status: "archived" as const }],
    "xyz",
    "0 dự án khớp · đã tìm 2 dự án",
  ],
])("an empty list says why: %s", async (_, projects, typed, sentence) => {
  const { user, search } = await openList(structuredClone(projects));
  await user.type(search, typed);
  expect(await screen.findByText(sentence)).toBeDefined();
});

test("archiving takes the card away and leads the focus on; a refusal is explained", async () => {
  const { bridge, search, names, choose } = await openList([{ ...maths }, { ...physics }]);
  await choose("Toán 10A1", "Lưu trữ");
  await waitFor(() => expect(names()).toEqual(["Mở Vật lí 11"]));
  // The menu button that was used went away with its card, so the search field takes the focus.
  await waitFor(() => expect(document.activeElement).toBe(search));

  // Replaces the working handler, so the second archiving is refused and its card has to stay.
  bridge.handlers.setProjectArchived = () => {
    throw refusal("JOB_RUNNING");
  };
  await choose("Vật lí 11", "Lưu trữ");
  expect((await screen.findByRole("alert")).textContent).toContain("đang có một tác vụ");
  expect(names()).toEqual(["Mở Vật lí 11"]);
});

test("a deletion is confirmed with what goes with it, and stays open when it is refused", async () => {
  const { bridge, user, search, names, choose } = await openList([{ ...maths }, { ...physics }]);
  // Kept so that the working handler can be put back after the refusal.
  const { deleteProject } = bridge.handlers;
  bridge.handlers.deleteProject = () => {
    throw refusal("JOBS_RUNNING", { count: 2 });
  };
  await choose("Toán 10A1", "Xoá dự án");
  const dialog = await screen.findByRole("dialog", { name: "Xoá dự án" });
  expect(dialog.textContent).toContain("Xoá vĩnh viễn Toán 10A1 và 3 hiện vật trên máy này?");
  const confirm = within(dialog).getByRole("button", { name: "Xoá" });
  await user.click(confirm);
  expect((await within(dialog).findByRole("alert")).textContent).toContain("Còn 2 tác vụ đang chạy");

  bridge.handlers.deleteProject = deleteProject;
  // The same button element is clicked again, which works because the refusal left the dialog
  // mounted.
  await user.click(confirm);
  await waitFor(() => expect(names()).toEqual(["Mở Vật lí 11"]));
  // The last call is the one that succeeded; the refused one came before it.
  expect(bridge.inputsOf("deleteProject").at(-1)).toEqual({ id: maths.id, confirmName: "Toán 10A1" });
  expect(screen.queryByRole("dialog")).toBeNull();
  await waitFor(() => expect(document.activeElement).toBe(search));
});

test("a list that cannot be read offers another try; one that is there stays", async () => {
  const bridge = installFakeBridge();
  // Taken apart from the other handlers so that reading the list can fail, work and fail again
  // while the rest stay the same.
  const { listProjects, ...others } = projectHandlers([{ ...maths }], () => {});
  const fail = () => {
    throw refusal("STORE_FAILED");
  };
  Object.assign(bridge.handlers, others, { listProjects: fail });
  render(<Screen />, { wrapper: WithAssistant });
  const retry = await screen.findByRole("button", { name: "Thử lại" });
  Object.assign(bridge.handlers, { listProjects });
  await userEvent.click(retry);
  await screen.findByRole("button", { name: "Mở Toán 10A1" });

  Object.assign(bridge.handlers, { listProjects: fail });
  // Triggers a second read that fails. The rows already shown must remain, with no alert in their
  // place.
  await act(async () => bridge.emit("projects"));
  expect(screen.getByRole("button", { name: "Mở Toán 10A1" })).toBeDefined();
  expect(screen.queryByRole("alert")).toBeNull();
});
