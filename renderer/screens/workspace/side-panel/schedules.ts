/** How a project's schedules read, and what a new one starts from. */
import { type ProjectScheduleInput, SCHEDULE_FREQUENCY_LABELS } from "#core/assistant/project-space.ts";

/** By the number of the day, from Sunday. */
export const weekdayNames = ["Chủ nhật", "Thứ Hai", "Thứ Ba", "Thứ Tư", "Thứ Năm", "Thứ Sáu", "Thứ Bảy"];

export function scheduleText({ every, time, weekday }: Pick<ProjectScheduleInput, "every" | "time" | "weekday">) {
  if (every === "manual") return SCHEDULE_FREQUENCY_LABELS.manual;
  if (every === "hourly") return `${SCHEDULE_FREQUENCY_LABELS.hourly}, phút ${time.split(":")[1]}`;
  if (every === "weekly") return `${weekdayNames[weekday]} hằng tuần lúc ${time}`;
  return `${SCHEDULE_FREQUENCY_LABELS[every]} lúc ${time}`;
}

export const scheduleDefaults: ProjectScheduleInput = {
  name: "",
  prompt: "",
  every: "daily",
  time: "07:00",
  weekday: 1,
  enabled: true,
};

/** Without what the main process adds. */
export function scheduleInput({ id, name, prompt, every, time, weekday, enabled }: ProjectScheduleInput) {
  return { id, name, prompt, every, time, weekday, enabled };
}
