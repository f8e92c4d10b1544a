/**
 * The whole interface with a main process made of paper, for our own eyes: `npx vite`, then
 * /testing/preview.html?projects=300&delay=2000#/projects. `fail=listProjects,getProject` has commands refused, `long`
 * gives the first project a name of 200 characters, `platform=win32` shows what only Windows has, `update=available` a
 * new version. Not part of the application.
 */
import "../shell/no-generated-code.ts";
import "../styles/index.css";
import { mountApp } from "../frame/mount-app.tsx";
import { installFakeBridge, refusal } from "./fake-bridge.ts";
import { fakeProject, projectHandlers } from "./fake-projects.ts";
import { fakeMachine } from "./fake-settings.ts";

const options = new URLSearchParams(location.search);
const projects = Array.from({ length: Number(options.get("projects") ?? 12) }, (_, number) => fakeProject(number));
if (options.has("long")) projects[0]!.name = "Kế hoạch dạy học môn Toán lớp 10 – ".repeat(6).slice(0, 200);
if (projects[2]) projects[2].isSample = true;

const bridge = installFakeBridge();
const { machine, handlers } = fakeMachine(bridge.emit);
Object.assign(
  bridge.handlers,
  handlers,
  projectHandlers(projects, () => bridge.emit("projects")),
);
machine.summary.projects = projects.length;
bridge.delay = Number(options.get("delay") ?? 0);
for (const command of options.get("fail")?.split(",") ?? []) {
  Object.assign(bridge.handlers, {
    [command]: () => {
      throw refusal("STORE_FAILED");
    },
  });
}
if (options.has("offline")) {
  Object.assign(machine.session, { online: false, offlineSince: "2026-09-01T01:30:00Z" });
}

const update = options.get("update");
if (update) Object.assign(machine.update, { status: update, version: "1.2.0", percent: 37.8, failure: "download" });

const platform = options.get("platform");
if (platform) Object.assign(machine.session, { platform });

mountApp();
