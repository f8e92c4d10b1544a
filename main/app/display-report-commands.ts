/** Lets the teacher look at the report of an answer that was shown wrongly, and send it to the maker. */
import { DISPLAY_REPORT_LIMITS, type DisplayReportContent, type ReportSurface } from "#core/app/display-report.ts";
import { FEEDBACK_LIMITS } from "#core/app/feedback.ts";
import type { Platform } from "#core/app/session.ts";
import { CodedError } from "#core/base/coded-error.ts";
import { findMessage } from "#data/assistant/messages.ts";
import { type AiClient, accountToken } from "../ai/client.ts";
import type { AppCore } from "../host/app-core.ts";
import { wrapCommands } from "../host/command-host.ts";
import { ensureMachineId, secretsGuard } from "../host/secrets.ts";
import { buildDisplayReport } from "./display-report.ts";

/**
 * Narrowed to the one call that is used, so a test can pass a plain object as the client.
 */
interface DisplayReportNeeds {
  core: AppCore;
  client: Pick<AiClient, "feedback">;
}

const PLATFORM_NAMES: Record<Platform, string> = { darwin: "macOS", win32: "Windows", linux: "Linux" };

/** The text without blanks around it, of at most so many characters; `fallback` when nothing is left. */
const cutChars = <Fallback>(text: string, maximum: number, fallback: Fallback) =>
  [...text.trim()].slice(0, maximum).join("") || fallback;

/**
 * Preview and sending both build the content anew from the stored message; the interface hands
 * back only the id and the surface, never the content itself.
 */
export function displayReportCommands({ core, client }: DisplayReportNeeds) {
  // An unknown id and a message of the teacher's own end alike in NOT_FOUND: only answers of the
  // assistant can be reported.
  function contentOf({ messageId, surface }: { messageId: number; surface: ReportSurface }): DisplayReportContent {
    const message = findMessage(core.store.db(), messageId);
    if (message?.role !== "assistant") throw new CodedError("NOT_FOUND");
    return buildDisplayReport(message, { aiSource: core.machineSettings().aiSource, surface });
  }

  return wrapCommands({
    previewDisplayReport: (input) => ({ content: contentOf(input) }),
    sendDisplayReport: async ({ note, ...input }) => {
      const content = contentOf(input);
      // Comes before the request, so a machine that cannot keep its id fails here and sends
      // nothing.
      const machineId = secretsGuard(() => ensureMachineId(core.secrets));
      // The note is normalised before it is cut, because NFC can lengthen it: 1000 times U+0958
      // become 2000 characters. Cutting first could exceed the limit again. A blank or absent note
      // becomes null.
      const reply = await client.feedback(accountToken(core), {
        kind: "display",
        body: cutChars((note ?? "").normalize("NFC"), DISPLAY_REPORT_LIMITS.note, null),
        content,
        appVersion: cutChars(core.appVersion, FEEDBACK_LIMITS.appVersion, "0"),
        platform: PLATFORM_NAMES[core.platform],
        machineId,
        deviceName: cutChars(core.deviceName, FEEDBACK_LIMITS.deviceName, "Lessora"),
        screen: null,
        storeSize: null,
      });
      if (reply.ok) return { feedbackCode: reply.data.feedbackCode };
      // A failed transport and a broken connection become one code for the interface. Other
      // refusals keep their code, parameters and waiting time.
      const unreached = reply.transport || reply.code === "CONNECTION_LOST";
      throw new CodedError(unreached ? "CONNECTION_FAILED" : reply.code, reply.params, reply.retryAfter);
    },
  });
}
