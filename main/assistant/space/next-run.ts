import type { ProjectScheduleInput } from "#core/assistant/project-space.ts";

type Timing = Pick<ProjectScheduleInput, "every" | "time" | "weekday" | "enabled">;

const HOUR_MS = 3_600_000;
const [SUNDAY, SATURDAY] = [0, 6];

/** When a schedule next runs by itself after `now`, by the machine's own clock. Null: never. */
export function computeNextRun({ every, time, weekday, enabled }: Timing, now: Date) {
  if (!enabled || every === "manual") return null;
  const [hours = 0, minutes = 0] = time.split(":").map(Number);
  if (every === "hourly") {
    const thisHour = new Date(now).setMinutes(minutes, 0, 0);
    return new Date(thisHour > now.getTime() ? thisHour : thisHour + HOUR_MS);
  }
  const fits = (day: number) =>
    every === "daily" || (every === "weekly" ? day === weekday : day !== SUNDAY && day !== SATURDAY);
  // Counted in calendar days, which are not all 24 hours long where clocks are changed.
  for (let date = now.getDate(); ; date += 1) {
    const next = new Date(now.getFullYear(), now.getMonth(), date, hours, minutes);
    if (next > now && fits(next.getDay())) return next;
  }
}
