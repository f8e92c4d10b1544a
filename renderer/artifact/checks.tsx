/** What the check dialogs of exams, lesson plans and decks are made of. */
import "./checks.css";
import type { ReactNode } from "react";
import type { StandardsStamp, VersionStatus } from "#core/artifact/record.ts";
import type { ExportState, ShownVersion } from "#core/artifact/view.ts";
import type { GateResult, GateRow } from "#core/exam/gates.ts";
import type { GateCode } from "#core/teach/gates.ts";
import { Banner } from "../kit/Banner.tsx";
import { Pill, type PillTone } from "../kit/Pill.tsx";
import { Table, TableCell, TableHead, TableRow } from "../kit/Table.tsx";
import { artifactTexts } from "../texts/artifact-texts.ts";
import { dateTimeLabel } from "../texts/dates.ts";
import { gateResultLabel, versionStatusLabels, watermarkReasonTexts } from "../texts/exam-labels.ts";

/**
 * Every status but "approved" gets the warning tone.
 */
export const VersionPill = ({ status }: { status: VersionStatus }) => (
  <Pill tone={status === "approved" ? "good" : "warn"}>{versionStatusLabels[status]}</Pill>
);

/**
 * "0123456789abcdef" becomes "0123…cdef". It is for the eye only: two different checksums may look
 * alike when shortened.
 */
const shortChecksum = (checksum: string) => `${checksum.slice(0, 4)}…${checksum.slice(-4)}`;

/** Which version this is and what it was made with. The children stand beside its status. */
export function VersionCard({
  version,
  stamp: [stamp],
  children,
}: {
  version: ShownVersion;
  /**
   * Only the first stamp is shown. An empty list leaves `stamp` undefined, and the row for it is
   * left out.
   */
  stamp: StandardsStamp[];
  children?: ReactNode;
}) {
  // The time of approval is printed only when the status is "approved" and there is a time, so a
  // leftover time on another status stays hidden.
  const { seq, status, approvedAt } = version;
  return (
    <div className="lx-check-version">
      <div className="lx-check-version__pills">
        <VersionPill status={status} />
        {children}
      </div>
      <dl>
        <div>
          <dt>Phiên bản</dt>
          <dd>
            v{seq} · {versionStatusLabels[status]}
            {status === "approved" && approvedAt && ` lúc ${dateTimeLabel(approvedAt)}`}
          </dd>
        </div>
        {stamp && (
          <div>
            <dt>Gói khung</dt>
            <dd>
              {stamp.code} {stamp.version} <code>{shortChecksum(stamp.checksum)}</code>
            </dd>
          </div>
        )}
      </dl>
    </div>
  );
}

export const SampleNote = () => (
  <Banner tone="info" live={false}>
    {artifactTexts.sampleNote}
  </Banner>
);

/**
 * As a full `Record` it makes the compiler ask for a tone when a result is added. "block" and
 * "broken" look the same here, as do "na" and "off"; their labels tell them apart, and a broken
 * gate also gets a banner under the table.
 */
const gateResultTones: Record<GateResult, PillTone> = {
  pass: "good",
  warn: "warn",
  acked: "teal",
  block: "crit",
  broken: "crit",
  na: "neutral",
  off: "neutral",
  pending: "info",
};

/**
 * The counts come straight from the gate's row. `units` may be missing and is then printed as "-",
 * while a count of 0 is printed as 0.
 */
type GateLine = Pick<GateRow, "result" | "units" | "violations"> & {
  code: GateCode;
  name: string;
  note: string | null;
};

/**
 * The five widths in `columns`, the five headings and the five cells of a row go by position, so a
 * new column has to be added to all three at the same place. The headings without an element are
 * written as expressions because two bare lines of text would be joined into one child. `code` is
 * the key of rows and banners, so a gate may appear only once. Banners for broken gates follow in
 * the order of the rows.
 */
export const GateTable = ({ rows }: { rows: GateLine[] }) => (
  <>
    <Table label="Bảng cổng" columns="36px minmax(0, 1fr) 60px 60px 124px" className="lx-gates">
      <TableHead>
        {"Mã"}
        {"Cổng"}
        <span className="ui-table__num">Đã kiểm</span>
        <span className="ui-table__num">Vi phạm</span>
        {"Kết quả"}
      </TableHead>
      {rows.map(({ code, name, note, units, violations, result }) => (
        <TableRow key={code}>
          <TableCell>
            <code>{code}</code>
          </TableCell>
          <TableCell>
            {name}
            {note && <small>{note}</small>}
          </TableCell>
          <TableCell num>{units ?? "-"}</TableCell>
          <TableCell num>{violations}</TableCell>
          <TableCell>
            <Pill tone={gateResultTones[result]}>{gateResultLabel(code, result)}</Pill>
          </TableCell>
        </TableRow>
      ))}
    </Table>
    {rows
      .filter(({ result }) => result === "broken")
      .map(({ code }) => (
        <Banner key={code} tone="error">
          {artifactTexts.gateBroken(code)}
        </Banner>
      ))}
  </>
);

/** Why an export would carry the draft mark; nothing for a clean one. */
export const WatermarkReasons = ({ state: { clean, reasons, blocking } }: { state: ExportState }) =>
  !clean && (
    <Banner tone="warning" live={false}>
      <p>{artifactTexts.watermarkHead}</p>
      <ul className="lx-watermark-reasons" aria-label="Lý do dấu chìm">
        {reasons.map((reason) => (
          <li key={reason}>{watermarkReasonTexts[reason](blocking)}</li>
        ))}
      </ul>
      {blocking > 0 && <p>{artifactTexts.blocking(blocking)}</p>}
    </Banner>
  );
