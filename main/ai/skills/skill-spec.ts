/** What the desktop must know of a skill to run it on a local AI tool, without the backend service. */
import type { z } from "zod";
import type { CatalogueSkillId } from "#core/ai/skills.ts";
import type { ChatOutput } from "#core/assistant/blocks.ts";
import type { HistoryTurn } from "#core/assistant/input.ts";
import type { ReplyEvent } from "#core/assistant/stream.ts";
import type { JsonRepairOptions, MisplacedKey } from "./tolerant-json.ts";

/** What the model reads after the system prompt. Only a conversation has earlier turns. */
type UserTurn = { text: string; history?: HistoryTurn[] };

/** Turns the text of a streamed answer into blocks while it arrives. */
export interface ReplyReader {
  /** Returns the events that this piece of text completes. */
  push(text: string): ReplyEvent[];
  /** Returns the remaining events. */
  end(): ReplyEvent[];
  result(): ChatOutput;
  /** Why lines were dropped. */
  reasons(): string[];
}

/** The prompt and the answer of a skill from one contract generation on. */
export interface SkillEdition<Input = unknown, Output = unknown> {
  fromGeneration: number;
  promptFile: string;
  outputContract: z.ZodType<Output>;
  /** Takes the place of the skill's own check. */
  checkOutput?(input: Input, output: Output): string[];
}

/** Its operations are called only with an input and an output that passed their contracts. */
export interface SkillSpec<Input = unknown, Output = unknown> {
  skillId: CatalogueSkillId;
  /** Of the base edition, which counts as generation 1; so is `outputContract`. */
  promptFile: string;
  inputContract: z.ZodType<Input>;
  outputContract: z.ZodType<Output>;
  editions?: SkillEdition<Input, Output>[];
  jsonRepair?: JsonRepairOptions;
  misplacedKeys?: MisplacedKey[];
  renderUserTurn(input: Input): UserTurn;
  /** What makes an answer unusable although it fits its contract. An empty list accepts it. */
  checkOutput?(input: Input, output: Output): string[];
  /** For a skill whose answer is streamed text instead of JSON. */
  stream?: { reader(input: Input): ReplyReader };
}
