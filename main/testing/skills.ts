/** Small inputs of the skills, and the road that a local tool's answer takes through a skill's entry. */

import { CARD_COMMANDS, type ChatInput } from "#core/assistant/input.ts";
import type { Kieu2Look } from "#core/teach/deck-look.ts";
import type { Kieu2OutlineSlide } from "#core/teach/deck-skills.ts";
import type { TeachSkillBase } from "#core/teach/skill-base.ts";
import { createReplyReader } from "../ai/skills/assistant/reply-reader.ts";
import { lookupSkill } from "../ai/skills/registry.ts";
import { readJsonTolerant } from "../ai/skills/tolerant-json.ts";

export const LESSON: TeachSkillBase = {
  mon: "toan",
  monTen: "Toán",
  lop: 10,
  chuong: "Hàm số",
  chuDe: "Hàm số bậc hai",
  tenBai: "Parabol",
  yccd: [{ id: "Y1", text: "Vẽ được parabol." }],
  ghiChu: "",
};

export const KIT_LOOK: Kieu2Look = {
  css: "",
  phong: { tieuDe: "Oswald", than: "Lora" },
  kieu2: {
    huong: "Vòi phun nước.",
    mau: {
      nen: "#f0f7fa",
      nen2: "#e1eef4",
      dam: "#0c3547",
      chu: "#111111",
      chuPhu: "#555555",
      nhan: "#0a6c96",
      nhan2: null,
      vien: "#cccccc",
    },
    the: "vien",
    bo: 8,
    chuyen: "mo",
    vao: "mo",
  },
};

/**
 * A complete slide of an outline; `change` is spread last and wins over these defaults.
 */
export const outlineSlide = (change: Partial<Kieu2OutlineSlide> = {}): Kieu2OutlineSlide => ({
  loai: "kien_thuc",
  tieuDe: "Đỉnh",
  y: "Điểm thấp nhất.",
  hinh: "",
  tuongTac: false,
  ghiChu: "",
  boCuc: "chu_hinh",
  nen: "sang",
  noi: false,
  ...change,
});

/**
 * The input passes through the skill's contract before it is rendered, so an input that breaks the
 * contract throws here instead of giving a turn.
 */
export function turnOf(skillId: string, input: unknown) {
  const { spec } = lookupSkill(skillId)!;
  return spec.renderUserTurn(spec.inputContract.parse(input)).text;
}

/** Throws when the input or the answer fails its contract. */
export function judgeAnswer<Output>(skillId: string, input: unknown, answer: unknown, generation?: number) {
  const { spec, outputContract, checkOutput } = lookupSkill(skillId, generation)!;
  // The answer is turned into text and read back, so that the skill's own repair and its list of
  // misplaced keys act on it before the contract does. Members that are undefined get lost on the
  // way, as in any JSON.
  const { value } = readJsonTolerant(JSON.stringify(answer), spec.jsonRepair, spec.misplacedKeys);
  // The contract decides at run time; `Output` is merely the caller's word for the type and checks
  // nothing.
  const output = outputContract.parse(value) as Output;
  // A skill without `checkOutput` gives undefined for `problems`. The input is parsed as an
  // argument of that optional call, so for such a skill it is not parsed at all.
  return { output, problems: checkOutput?.(spec.inputContract.parse(input), output) };
}

/** A question to the assistant that allows every card and flag, and has the one fact "usage.month". */
export const chatInput = (fields: Partial<ChatInput> = {}): ChatInput => ({
  message: "Chào",
  screen: "home",
  context: [{ id: "usage", label: "Sử dụng", facts: [{ id: "usage.month", text: "0 đồng" }] }],
  history: [],
  commands: [...CARD_COMMANDS],
  suggest: true,
  tep: true,
  hoi: true,
  ...fields,
});

/**
 * Pushes the whole answer as one piece and ends the reader before asking for the result. A test of
 * an answer that arrives in pieces has to drive the reader itself.
 */
export function readReply(input: ChatInput, answer: string) {
  const reader = createReplyReader(input);
  reader.push(answer);
  reader.end();
  return { ...reader.result(), reasons: reader.reasons() };
}
