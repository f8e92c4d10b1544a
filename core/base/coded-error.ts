import type { ErrorParams, IpcErrorCode } from "./errors.ts";

/** Refuses an operation with a code that the interface can word. Every service throws it, or an error derived from it. */
export class CodedError extends Error {
  override name = "CodedError";
  readonly code: IpcErrorCode;
  readonly params: ErrorParams | undefined;
  /** Seconds to wait before trying again. */
  readonly retryAfter: number | undefined;

  constructor(code: IpcErrorCode, params?: ErrorParams, retryAfter?: number) {
    super(code);
    this.code = code;
    this.params = params;
    this.retryAfter = retryAfter;
  }
}
