/** Dates and times as teachers read them, in Vietnam time whatever the clock of the machine. */
import { VIETNAM_OFFSET_MS } from "#core/base/values.ts";

const INSTANT_PATTERN = /^\d{4}-\d{2}-\d{2}T\d{2}:\d{2}:\d{2}(\.\d{1,6})?Z$/;

/** The milliseconds since 1970 of an instant as records hold it. */
export function parseInstant(text: string) {
  const instant = INSTANT_PATTERN.test(text) ? Date.parse(text) : Number.NaN;
  // A day or hour that does not exist is refused, or moves on to the next.
  if (Number.isNaN(instant) || !new Date(instant).toISOString().startsWith(text.slice(0, 19))) {
    throw new RangeError(`not an ISO instant: ${text}`);
  }
  return instant;
}

/** Read its fields as UTC. */
const inVietnam = (instant: string) => new Date(parseInstant(instant) + VIETNAM_OFFSET_MS);

/** 05/01/2025 */
export const dateLabel = (instant: string) =>
  inVietnam(instant).toISOString().slice(0, 10).split("-").reverse().join("/");

/** 14:30 05/01/2025 */
export const dateTimeLabel = (instant: string) =>
  `${inVietnam(instant).toISOString().slice(11, 16)} ${dateLabel(instant)}`;

/** tháng 1/2025 */
export function monthLabel(instant: string) {
  const date = inVietnam(instant);
  return `tháng ${date.getUTCMonth() + 1}/${date.getUTCFullYear()}`;
}

const WEEKDAYS = ["Chủ Nhật", "Thứ Hai", "Thứ Ba", "Thứ Tư", "Thứ Năm", "Thứ Sáu", "Thứ Bảy"];

/** Thứ Tư, 01/01/2025 */
export const weekdayDateLabel = (instant: string) =>
  `${WEEKDAYS[inVietnam(instant).getUTCDay()]}, ${dateLabel(instant)}`;

const MINUTE_MS = 60_000;
const DAY_MS = 86_400_000;

/** How long ago it was. Days change at the machine's own midnight, as the teacher's do. */
export function RelativeTime(instant: string, now: Date) {
  const then = new Date(parseInstant(instant));
  const minutes = Math.floor((now.getTime() - then.getTime()) / MINUTE_MS);
  if (minutes < 1) return "Vừa xong";
  if (minutes < 60) return `${minutes} phút trước`;
  // Rounded: a day on which clocks are changed has 23 or 25 hours.
  const days = Math.round((localMidnight(now) - localMidnight(then)) / DAY_MS);
  if (days === 0) return `${Math.floor(minutes / 60)} giờ trước`;
  if (days === 1) return "Hôm qua";
  return days < 7 ? `${days} ngày trước` : dateLabel(instant);
}

const localMidnight = (date: Date) => new Date(date.getFullYear(), date.getMonth(), date.getDate()).getTime();

/** 2 phút 5 giây */
export function durationLabel(milliseconds: number) {
  const seconds = Math.max(0, Math.floor(milliseconds / 1000));
  return seconds < 60 ? `${seconds} giây` : `${Math.floor(seconds / 60)} phút ${seconds % 60} giây`;
}
