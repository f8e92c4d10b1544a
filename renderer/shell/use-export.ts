/** How a screen writes a file. The teacher may leave before it is written: the frame then tells the result. */
import { useRef, useSyncExternalStore } from "react";
import type { CommandReply } from "#core/base/errors.ts";
import { artifactTexts } from "../texts/artifact-texts.ts";
import { errorMessage } from "../texts/error-messages.ts";
import { type ErrorText, useCommandAction } from "./use-command-action.ts";

type Result = { tone: "success" | "error"; text: string };

let untold: Result | null = null;
let redrawFrame = () => {};

function tellInFrame(result: Result | null) {
  untold = result;
  redrawFrame();
}
export const dismissUntoldExport = () => tellInFrame(null);

function follow(redraw: () => void) {
  redrawFrame = redraw;
  return () => {};
}
/** For the frame alone. */
export const useUntoldExport = () => useSyncExternalStore(follow, () => untold);

/** `place` belongs to the element that shows the result. */
export function useExport(errorText: ErrorText = errorMessage) {
  const { run, ...action } = useCommandAction(errorText);
  const place = useRef<HTMLDivElement>(null);

  async function write<File extends { saved: boolean; fileName?: string }>(call: () => Promise<CommandReply<File>>) {
    dismissUntoldExport();
    const reply = await run(call);
    if (!reply || place.current) return reply;
    if (!reply.ok) tellInFrame({ tone: "error", text: errorText(reply.code, reply) });
    else if (reply.data.fileName) tellInFrame({ tone: "success", text: artifactTexts.saved(reply.data.fileName) });
    return reply;
  }
  return { ...action, write, place };
}
