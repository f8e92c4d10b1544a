/** Does with a tool on this machine what the backend service does with its model. The results look alike, and are free. */
import { z } from "zod";
import { ASSISTANT_SKILL_ID } from "#core/assistant/input.ts";
import { AssistantMode } from "#core/assistant/mode.ts";
import type { BackendStreamEvent, ReplyEvent } from "#core/assistant/stream.ts";
import type { BackendErrorCode } from "#core/base/errors.ts";
import { NO_USAGE } from "#core/base/values.ts";
import type { ChatCall, SkillCall } from "../backend/client.ts";
import type { SkillCallResult, StreamOutcome } from "../backend/replies.ts";
import type { ReplyReader } from "../skills/skill-spec.ts";
import { mismatchStep } from "./diagnosis.ts";
import { effortFor } from "./effort.ts";
import type { LocalTool } from "./find-tool.ts";
import { type LocalOptions, LocalSkill } from "./skill-call.ts";

const FREE = { usage: NO_USAGE, amount: null };
/** An answer that went wholly wrong must not fill the log. */
const DROPPED_LINES_LOGGED = 8;

const WithMode = z.object({ kieu: AssistantMode });
const WithDropped = z.object({ dropped: z.number() });

export function LocalRoute(tool: LocalTool, options: LocalOptions) {
  async function callSkill<Result>(call: SkillCall<Result>): Promise<SkillCallResult<Result>> {
    const { skillId, input, output, signal } = call;
    const skill = LocalSkill(tool, skillId, options);
    const prepared = skill.prepare(input);
    if (!prepared) return { ok: false, code: "INVALID_INPUT", billed: false };
    const run = await skill.run(prepared, { signal, effort: effortFor(skillId) });
    if (!run.ok) return { ...run, billed: false };

    const read = skill.read(prepared, run.text);
    const judged = read.ok ? skill.judge(prepared, read.value) : read;
    const result = judged.ok ? skill.judgeForCaller(output, judged.value) : judged;
    return result.ok
      ? { ok: true, result: result.value, promptVersion: prepared.promptVersion, ...FREE }
      : { ok: false, code: "CONTRACT_MISMATCH", billed: false, ...FREE };
  }

  async function streamChat({ input, signal, onEvent }: ChatCall): Promise<StreamOutcome> {
    const skill = LocalSkill(tool, ASSISTANT_SKILL_ID, options);
    const prepared = skill.prepare(input);
    let reader: ReplyReader | undefined;
    try {
      reader = prepared?.spec.stream?.reader(prepared.input);
    } catch (error) {
      skill.record("input", { error });
    }
    if (!prepared || !reader) return { kind: "refused", code: "INVALID_INPUT" };

    const relay = ReplyRelay(reader, onEvent, (error) => skill.record("stream", { error }));
    const fail = (code: BackendErrorCode, message: string) => relay.finish({ type: "error", code, message });
    const mismatch = (diagnosis: string) => fail("CONTRACT_MISMATCH", `Phản hồi AI sai hợp đồng skill (${diagnosis}).`);

    const effort = effortFor(ASSISTANT_SKILL_ID, WithMode.safeParse(prepared.input).data?.kieu);
    const run = await skill.run(prepared, { signal, effort, onText: relay.feed });
    if (!run.ok) {
      if (run.code === "CONNECTION_LOST") return { kind: "aborted" };
      return relay.hasEmitted()
        ? fail("AI_UPSTREAM_ERROR", `${tool} dừng giữa chừng.`)
        : { kind: "refused", code: run.code };
    }

    const reply = relay.end(run.text);
    if (!reply) return mismatch("$ internal");
    const judged = skill.judge(prepared, reply.result);
    if (!judged.ok) return mismatch(judged.diagnosis);
    for (const reason of reply.reasons.slice(0, DROPPED_LINES_LOGGED)) skill.record(mismatchStep("dropped", reason));
    const dropped = WithDropped.safeParse(judged.value).data?.dropped ?? 0;
    return relay.finish({
      type: "done",
      stop: run.stop ?? "end",
      dropped,
      promptVersion: prepared.promptVersion,
      ...FREE,
    });
  }

  return { callSkill, streamChat };
}

/** Leads a tool's text through the reader to the listener. Once either has thrown, nothing but the last event passes. */
function ReplyRelay(reader: ReplyReader, onEvent: ChatCall["onEvent"], onBroken: (error: unknown) => void) {
  let fed = false;
  let emitted = false;
  let broken = false;

  function guarded<Value>(work: () => Value) {
    try {
      return work();
    } catch (error) {
      if (!broken) onBroken(error);
      broken = true;
      return undefined;
    }
  }

  function emit(read: () => ReplyEvent[]) {
    if (broken) return;
    guarded(() => {
      for (const event of read().filter((event) => event.type === "block" || event.text !== "")) {
        emitted = true;
        onEvent(event);
      }
    });
  }

  return {
    hasEmitted: () => emitted,
    feed(text: string) {
      fed = true;
      emit(() => reader.push(text));
    },
    /** `whole` is for a tool that told nothing while it wrote. Answers nothing when the relay is broken. */
    end(whole: string) {
      if (!fed) emit(() => reader.push(whole));
      emit(() => reader.end());
      return broken ? undefined : guarded(() => ({ result: reader.result(), reasons: reader.reasons() }));
    },
    finish(event: Exclude<BackendStreamEvent, ReplyEvent>): StreamOutcome {
      guarded(() => onEvent(event));
      return { kind: "finished", last: event.type };
    },
  };
}
