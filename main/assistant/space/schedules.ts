/** Requests that the application sends to the assistant by itself. Each run is a new conversation of the project. */
import { randomUUID } from "node:crypto";
import { type ProjectSchedule, type ProjectScheduleInput, SCHEDULES_MAX } from "#core/assistant/project-space.ts";
import { CodedError } from "#core/base/coded-error.ts";
import { insertConversation } from "#data/assistant/conversations.ts";
import { readProjectSpace, writeProjectSpace } from "#data/assistant/project-space.ts";
import { findProjectOrThrow, queryProjects } from "#data/projects/records.ts";
import type { AppCore } from "../../host/app-core.ts";
import { recordDiag } from "../../host/diagnostics.ts";
import type { ChatService } from "../chat/service.ts";
import { projectItem } from "../facts.ts";
import { computeNextRun } from "./next-run.ts";

export interface ScheduleNeeds {
  core: AppCore;
  chat: Pick<ChatService, "send">;
}

const nextRunAt = (schedule: ProjectScheduleInput, now: Date) => computeNextRun(schedule, now)?.toISOString() ?? null;

export function Schedules({ core, chat }: ScheduleNeeds) {
  const { db } = core.store;
  const listed = (projectId: string) => readProjectSpace(db(), projectId).schedules;

  function store(projectId: string, schedules: ProjectSchedule[]) {
    writeProjectSpace(db(), projectId, { schedules }, core.clock());
    core.emit("projects");
  }

  const update = (projectId: string, scheduleId: string, changes: Partial<ProjectSchedule>) =>
    store(
      projectId,
      listed(projectId).map((schedule) => (schedule.id === scheduleId ? { ...schedule, ...changes } : schedule)),
    );

  function findOrThrow(projectId: string, scheduleId: string) {
    const schedule = listed(projectId).find(({ id }) => id === scheduleId);
    if (!schedule) throw new CodedError("INVALID_INPUT");
    return schedule;
  }

  /** Only starts the answer, which streams on. Answers the new conversation's id. */
  async function runSchedule(projectId: string, scheduleId: string) {
    const project = findProjectOrThrow(db(), projectId);
    const schedule = findOrThrow(projectId, scheduleId);
    const now = core.clock();
    const conversationId = insertConversation(db(), { projectId, title: schedule.name }, now).id;
    const info = `Dự án ${project.name}. Đây là việc hẹn giờ "${schedule.name}", app tự gửi lúc ${now.toLocaleString("vi-VN")}.`;
    await chat.send({
      conversationId,
      projectId,
      screen: "project",
      text: schedule.prompt,
      context: projectItem(project, [{ id: "project.info", text: info }]),
      commands: [],
      scheduled: true,
      route: `#/projects/${projectId}`,
    });
    const lastRun = { lastRunAt: now.toISOString(), lastConversationId: conversationId };
    update(projectId, schedule.id, { ...lastRun, nextRunAt: nextRunAt(schedule, now) });
    return conversationId;
  }

  async function runIfDue(projectId: string, schedule: ProjectSchedule, now: Date) {
    if (!schedule.enabled || schedule.nextRunAt === null || new Date(schedule.nextRunAt) > now) return;
    try {
      await runSchedule(projectId, schedule.id);
    } catch (error) {
      recordDiag(core, { area: "chat", step: "schedule", error });
      // It waits for its next time, rather than failing again each minute.
      update(projectId, schedule.id, { nextRunAt: nextRunAt(schedule, now) });
    }
  }

  return {
    runSchedule,
    async runDueSchedules() {
      const now = core.clock();
      for (const { id } of queryProjects(db()).rows) {
        for (const schedule of listed(id)) await runIfDue(id, schedule, now);
      }
    },
    save(projectId: string, { id, ...given }: ProjectScheduleInput) {
      const fields = { ...given, nextRunAt: nextRunAt(given, core.clock()) };
      if (id) return update(projectId, findOrThrow(projectId, id).id, fields);
      const others = listed(projectId);
      if (others.length >= SCHEDULES_MAX) throw new CodedError("INVALID_INPUT");
      store(projectId, [...others, { id: randomUUID(), ...fields, lastRunAt: null, lastConversationId: null }]);
    },
    remove: (projectId: string, scheduleId: string) =>
      store(
        projectId,
        listed(projectId).filter(({ id }) => id !== scheduleId),
      ),
  };
}
