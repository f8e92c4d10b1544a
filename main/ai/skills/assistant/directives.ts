/**
 * The grammar of directive lines: which of them an answer may hold, and the block that each stands for. The prompts
 * teach exactly this grammar: change both or neither.
 */
import { z } from "zod";
import { normalizeFigure } from "#core/artifact/figures/normalize.ts";
import { AssistantBlock, HOI_MAX_BLOCKS, SUGGEST_MAX_BLOCKS } from "#core/assistant/blocks.ts";
import type { ChatInput } from "#core/assistant/input.ts";
import type { AssistantMode } from "#core/assistant/mode.ts";
import { SlashSkills } from "#core/assistant/tools.ts";
import { isRecord } from "#core/base/values.ts";
import { citedBlockIds } from "#core/documents/citation-markers.ts";
import { readJson } from "#data/base/json-column.ts";
import { cleanAnswer } from "../../clean-answer.ts";
import { repairBackslashes } from "../tolerant-json.ts";

/** The one directive that a kind of answer adds to those of every answer. */
export const modeDirectives: Partial<Record<AssistantMode, "step" | "quiz" | "section" | "hinh" | "nghe">> = {
  giai_bai: "step",
  cau_hoi: "quiz",
  nghien_cuu: "section",
  minh_hoa: "hinh",
  ban_nghe: "nghe",
  de_cuong: "section",
  chuyen_de: "section",
  phieu_hoc_tap: "section",
};

const COMMON_KINDS = ["fact", "unseen", "proposal", "card"];
const DIRECTIVE = /^(fact|unseen|proposal|card|step|quiz|hinh|section|nghe|suggest|tep|hoi)(?:[ \t]+(.*))?$/s;

/** The directives that a flag of the request allows, and how many of each. An answer is complete without them. */
const EXTRA_CAPS = { suggest: SUGGEST_MAX_BLOCKS, hoi: HOI_MAX_BLOCKS, tep: 1 };
type ExtraKind = keyof typeof EXTRA_CAPS;
const isExtraKind = (kind: string): kind is ExtraKind => Object.hasOwn(EXTRA_CAPS, kind);

/** The teacher is not told when such a line is dropped. */
export const isExtra = (line: string) => isExtraKind(DIRECTIVE.exec(line)?.[1] ?? "");

/** A block, or the reason for which there is none. */
type Verdict<Block = AssistantBlock> = Block | string;

const parseJson = (text: string) => cleanAnswer(readJson(z.unknown(), repairBackslashes(text).text, undefined));

/** Judges the directive lines of one answer, each without its two colons. */
export function DirectiveJudge(input: ChatInput) {
  const factIds = new Set(input.context.flatMap(({ facts }) => facts.map(({ id }) => id)));
  const modeDirective = input.kieu && modeDirectives[input.kieu];
  const accepted = { suggest: 0, hoi: 0, tep: 0, nghe: 0 };

  function judge(line: string): Verdict {
    const [, kind, rest = ""] = DIRECTIVE.exec(line) ?? [];
    const argument = rest.trim();
    if (!kind) return "directive.unknown";
    if (isExtraKind(kind)) return judgeExtra(kind, argument) ?? kind;
    if (!COMMON_KINDS.includes(kind) && kind !== modeDirective) return `${kind}.kind`;
    if (kind === "nghe") return argument === "" && accepted.nghe++ === 0 ? { kind } : "nghe.again";
    if (argument === "") return `${kind}.empty`;

    const fields = fieldsOf(kind, argument);
    if (typeof fields === "string") return fields;
    const { data: block, error } = AssistantBlock.safeParse({ kind, ...fields });
    if (!block) return `${kind}.contract.${issuePath(error.issues)}`;
    const isForeign = block.kind === "card" && !input.commands.includes(block.card.command);
    return isForeign ? `card.command.${block.card.command}` : block;
  }

  function fieldsOf(kind: string, argument: string): Verdict<object> {
    if (kind === "fact") return factIds.has(argument) ? { factId: argument } : "fact.unknown";
    if (kind === "section") return { title: argument };
    if (kind !== "card" && kind !== "quiz" && kind !== "hinh") return { text: argument };
    const value = parseJson(argument);
    if (value === undefined) return `${kind}.json`;
    if (kind === "card") return { card: value };
    if (kind === "quiz") return { quiz: value };
    const hinh = normalizeFigure(value);
    return hinh ? { hinh } : "hinh.figure";
  }

  function judgeExtra(kind: ExtraKind, argument: string) {
    if (!input[kind] || accepted[kind] >= EXTRA_CAPS[kind]) return undefined;
    const fields = kind === "suggest" ? readSuggestion(argument, input.kieu) : parseJson(argument);
    const block = isRecord(fields) ? AssistantBlock.safeParse({ kind, ...fields }).data : undefined;
    if (block?.kind !== kind || becomesMessage(block).some((text) => citedBlockIds(text).length > 0)) return undefined;
    accepted[kind] += 1;
    return block;
  }

  return judge;
}

/** The texts that a click sends as the teacher's own words, where no citation check would see a marker. */
function becomesMessage(block: AssistantBlock) {
  if (block.kind === "suggest") return [block.text];
  return block.kind === "hoi" ? [block.cau, ...block.chon] : [];
}

/** A suggestion stays in the kind of its answer, unless it opens with the slash skill of another. */
function readSuggestion(argument: string, kieu: AssistantMode = "tro_chuyen") {
  if (!argument.startsWith("/")) return { text: argument, kieu };
  const [, name, text = ""] = /^\/([a-z]+)(?:[ \t]+(.*))?$/s.exec(argument) ?? [];
  const action = SlashSkills.find((skill) => skill.name === name)?.action;
  return action?.kind === "kieu" ? { text: text.trim(), kieu: action.kieu } : undefined;
}

type Issue = z.core.$ZodIssue;

const withAlternatives = (issue: Issue): Issue[] =>
  issue.code === "invalid_union" ? [issue, ...issue.errors.flat().flatMap(withAlternatives)] : [issue];

/** Where a block broke its schema, for the log: the deepest issue, in words that cannot carry the answer's text. */
function issuePath(issues: readonly Issue[]) {
  const [deepest] = issues.flatMap(withAlternatives).sort((a, b) => b.path.length - a.path.length);
  if (!deepest) return "unknown";
  const parts = deepest.path.map((part) =>
    typeof part === "number" || /^[A-Za-z_]\w{0,63}$/.test(String(part)) ? String(part) : "x",
  );
  return `${parts.join(".") || "root"}:${deepest.code}`;
}
