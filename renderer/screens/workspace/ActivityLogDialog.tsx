import { useState } from "react";
import type { ActivityRow } from "#core/app/project.ts";
import type { AuditAction } from "#core/base/vocabularies.ts";
import { Button } from "../../kit/Button.tsx";
import { Dialog } from "../../kit/Dialog.tsx";
import { ErrorState } from "../../kit/ErrorState.tsx";
import { Loading } from "../../kit/Loading.tsx";
import { Select } from "../../kit/Select.tsx";
import { Table, TableCell, TableHead, TableRow } from "../../kit/Table.tsx";
import { useCommandQuery } from "../../shell/use-command-query.ts";
import { dateTimeLabel } from "../../texts/dates.ts";
import { errorMessage } from "../../texts/error-messages.ts";
import { activityActionLabels } from "../../texts/labels.ts";
import { activityFilterActions, activityResultLabels } from "./items.ts";

const actionOptions = [
  { value: "", label: "Mọi loại hành động" },
  ...activityFilterActions.map((action) => ({ value: action, label: activityActionLabels[action] })),
];

/** What happened in a project, the newest first. */
export function ActivityLogDialog({ projectId, onClose }: { projectId: string; onClose: () => void }) {
  const [action, setAction] = useState<AuditAction>();
  const { data, error, reload } = useCommandQuery(
    "listProjectActivity",
    { id: projectId, actions: action && [action] },
    { domains: ["projects"] },
  );
  return (
    <Dialog
      title="Nhật ký hoạt động"
      size="lg"
      onClose={onClose}
      footer={
        <Button variant="secondary" onClick={onClose}>
          Đóng
        </Button>
      }
    >
      <Select
        label="Lọc theo loại hành động"
        value={action ?? ""}
        options={actionOptions}
        onChange={({ target }) => setAction(activityFilterActions.find((known) => known === target.value))}
      />
      {error ? (
        <ErrorState message={errorMessage(error.code, error)} onRetry={reload} />
      ) : data ? (
        <ActivityTable rows={data.rows} />
      ) : (
        <Loading />
      )}
    </Dialog>
  );
}

const ActivityTable = ({ rows }: { rows: ActivityRow[] }) => (
  <Table label="Nhật ký hoạt động của dự án" columns="180px 1fr 160px">
    <TableHead>
      {"Thời điểm"}
      {"Hành động"}
      {"Kết quả"}
    </TableHead>
    {rows.map((row) => (
      <TableRow key={row.id}>
        <TableCell>{dateTimeLabel(row.at)}</TableCell>
        <TableCell>{activityActionLabels[row.action]}</TableCell>
        <TableCell>{activityResultLabels[row.result]}</TableCell>
      </TableRow>
    ))}
  </Table>
);
