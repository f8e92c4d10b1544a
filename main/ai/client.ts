/**
 * The one way to the AI for every service. It has the operations of the backend client; those that ask for AI work look
 * at the source in the settings each time, and go to the backend service or to a tool on this machine.
 */
import type { CostEstimate, CostEstimateRequest } from "#core/ai/backend.ts";
import type { AiSource } from "#core/ai/source.ts";
import { CodedError } from "#core/base/coded-error.ts";
import type { AppCore } from "../host/app-core.ts";
import type { DiagnosticsLog } from "../host/diagnostics.ts";
import { readSecret } from "../host/secrets.ts";
import type { BackendClient, ChatCall, SkillCall, Token } from "./backend/client.ts";
import type { LocalToolRunner } from "./local/run-tool.ts";

export const usesLocalAi = (core: Pick<AppCore, "machineSettings">) => core.machineSettings().aiSource !== "server";

/** The token of this machine's account. */
export const accountToken = (core: Pick<AppCore, "secrets">): Token => readSecret(core.secrets, "deviceToken");

/** Lets AI work start without an account while a tool on this machine answers. It is never sent anywhere. */
const LOCAL_TOKEN = "local";

/** What to hand the client with AI work. Null: no source is set up, and the work is to be refused. */
export const aiToken = (core: Pick<AppCore, "machineSettings" | "secrets">): Token =>
  accountToken(core) ?? (usesLocalAi(core) ? LOCAL_TOKEN : null);

/** For work that goes on in the background, where a refusal would reach nobody. */
export function checkAiSource(core: Pick<AppCore, "machineSettings" | "secrets">) {
  if (aiToken(core) === null) throw new CodedError("AI_SOURCE_MISSING");
}

/** What the backend gets to see of a token of `aiToken`. */
export const backendToken = (token: Token): Token => (token === LOCAL_TOKEN ? null : token);

const FREE: CostEstimate = { lower: "0.000000", upper: "0.000000", budgetRemaining: null, overBudget: false };

export function AiClient(
  backend: BackendClient,
  aiSource: () => AiSource,
  options: { diag?: DiagnosticsLog; run?: LocalToolRunner } = {},
): BackendClient {
  // It brings the prompts and checks of all skills, which a start does not need.
  const localRoute = async (tool: Exclude<AiSource, "server">) =>
    (await import("./local/route.ts")).LocalRoute(tool, options);

  return {
    ...backend,
    jobUsage: (token: Token, jobId: string) => backend.jobUsage(backendToken(token), jobId),
    estimate: async (token: Token, request: CostEstimateRequest) =>
      aiSource() === "server" ? backend.estimate(backendToken(token), request) : { ok: true, data: FREE },
    async callSkill<Result>(call: SkillCall<Result>) {
      const source = aiSource();
      if (source !== "server") return (await localRoute(source)).callSkill(call);
      return backendToken(call.token) === null
        ? { ok: false, code: "AI_SOURCE_MISSING", billed: false }
        : backend.callSkill(call);
    },
    async streamChat(call: ChatCall) {
      const source = aiSource();
      if (source !== "server") return (await localRoute(source)).streamChat(call);
      return backendToken(call.token) === null
        ? { kind: "refused", code: "AI_SOURCE_MISSING" }
        : backend.streamChat(call);
    },
  };
}
export type AiClient = ReturnType<typeof AiClient>;
