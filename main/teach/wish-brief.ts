/** Has the AI read a sentence of the teacher as the setup of a lesson. It is no job, and leaves no trace in the store. */
import { randomUUID } from "node:crypto";
import { CodedError } from "#core/base/coded-error.ts";
import { TeachBrief, type TeachBriefKind } from "#core/teach/brief-skill.ts";
import { isConnectionCode } from "../ai/backend/replies.ts";
import { aiToken } from "../ai/client.ts";
import type { JobNeeds } from "../artifact/jobs.ts";

export async function teachWishBrief(
  { core, client, connectivity }: Omit<JobNeeds, "kit">,
  { kind, text }: { kind: TeachBriefKind; text: string },
) {
  const reply = await client.callSkill({
    token: aiToken(core),
    skillId: "k12.teach.brief",
    jobId: randomUUID(),
    input: { loai: kind, cau: text },
    output: TeachBrief,
    signal: new AbortController().signal,
  });
  if (reply.ok) return reply.result;
  if (isConnectionCode(reply.code)) connectivity.markFailed();
  throw new CodedError(reply.code, reply.params, reply.retryAfter);
}
