/*
 * Pins which message each kind of start failure leads to, including values that are no errors at
 * all.
 */
import { expect, test } from "vitest";
import { CodedError } from "#core/base/coded-error.ts";
import { MigrationFailedError, StoreMissingError, StoreOpenError } from "#data/base/errors.ts";
import { BrowserError } from "#desktop/browser-error.ts";
import { startupFailureText } from "./start-failure.ts";

// The two migration rows differ only in the inner error: SQLite's code 13, a full disk, must win
// over the migration text. The TypeError row expects the error's name, not its message.
test.each([
  [new StoreMissingError("/x"), "Không tìm thấy dữ liệu"],
  [new MigrationFailedError("1_a.sql", new Error("x")), "dữ liệu vẫn còn nguyên"],
  [new MigrationFailedError("1_a.sql", Object.assign(new Error("x"), { errcode: 13 })), "Ổ đĩa đã đầy"],
  [Object.assign(new Error("x"), { errcode: 11 }), "bị hỏng"],
  [new CodedError("SIGN_OUT_INCOMPLETE"), "Lần đăng xuất trước chưa xoá xong"],
  [new CodedError("NOT_FOUND"), "(mã NOT_FOUND)"],
  [new StoreOpenError("/x"), "(mã store_open)"],
  [new TypeError("của cô Lan"), "(mã TypeError)"],
  ["của cô Lan", "(mã Error)"],
  [new BrowserError("old", "Chrome/99"), "Cập nhật Chrome"],
  [new BrowserError("silent"), "không trả lời"],
])("%o is worded for the teacher", (error, words) => {
  // Only a telling fragment is compared, so the rest of a sentence may be reworded.
  expect(startupFailureText(error)).toContain(words);
});
