import type { ProjectSchedule } from "#core/assistant/project-space.ts";
import { classes } from "../../../kit/classes.ts";
import { Menu, type MenuItem } from "../../../kit/Menu.tsx";
import { callCommand } from "../../../shell/bridge.ts";
import { useCommandAction } from "../../../shell/use-command-action.ts";
import { RelativeTime } from "../../../texts/dates.ts";
import { MoreDots } from "../../projects/MoreDots.tsx";
import { scheduleInput, scheduleText } from "./schedules.ts";
import type { PanelDialogProps } from "./use-panel-write.ts";

/** One schedule in the side panel, with all that can be done to it. */
export function ScheduleEntry({
  project,
  schedule,
  run,
  onRun,
  onEdit,
  onOpenChat,
}: Omit<PanelDialogProps, "onClose"> & {
  schedule: ProjectSchedule;
  onRun: () => void;
  onEdit: () => void;
  onOpenChat: (conversationId: number) => void;
}) {
  const { name, enabled, lastRunAt, lastConversationId } = schedule;
  const ids = { id: project.id, scheduleId: schedule.id };
  // An edit that is begun before the schedule is off would turn it on again.
  const { busy, run: change } = useCommandAction();
  const disabled = busy || project.status === "archived";

  const toggled = { ...scheduleInput(schedule), enabled: !enabled };
  const toggle = () => change(() => run(callCommand("saveProjectSchedule", { id: project.id, schedule: toggled })));

  const items: MenuItem[] = [
    { id: "run", label: "Chạy ngay", disabled, onSelect: onRun },
    ...(lastConversationId === null
      ? []
      : [{ id: "last", label: "Mở lần chạy gần nhất", onSelect: () => onOpenChat(lastConversationId) }]),
    { id: "edit", label: "Sửa", disabled, onSelect: onEdit },
    { id: "toggle", label: enabled ? "Tắt" : "Bật", disabled, onSelect: toggle },
    { id: "delete", label: "Xoá", onSelect: () => run(callCommand("deleteProjectSchedule", ids)) },
  ];
  return (
    <li className={classes("lx-side__schedule", !enabled && "lx-side__schedule--off")}>
      <button type="button" title={name} disabled={busy} onClick={onEdit}>
        <span className="ui-cut">{name}</span>{" "}
        <small>
          {enabled ? scheduleText(schedule) : "Đang tắt"}
          {lastRunAt && ` · chạy ${RelativeTime(lastRunAt, new Date()).toLowerCase()}`}
        </small>
      </button>
      <Menu label={<MoreDots />} accessibleLabel={`Thao tác với lịch hẹn ${name}`} items={items} />
    </li>
  );
}
