/**
 * The skills that design a slide deck, write one slide, and edit on the teacher's word. "k12.deck.*" write the deck's
 * whole stylesheet themselves; "k12.deck2.*" build on the application's layout kit.
 */
import { z } from "zod";
import {
  DeckEditInput,
  DeckEditOutput,
  DeckOutlineInput,
  DeckOutlineOutput,
  DeckSlideInput,
  Kieu2EditInput,
  Kieu2EditOutput,
  Kieu2OutlineInput,
  Kieu2OutlineOutput,
  Kieu2SlideInput,
  SlideCode,
} from "#core/teach/deck-skills.ts";
import type { SkillSpec } from "../skill-spec.ts";
import type { JsonRepairOptions, MisplacedKey } from "../tolerant-json.ts";
import {
  checkDeck2Edit,
  checkDeck2Outline,
  checkDeck2Slide,
  checkDeckEdit,
  checkDeckOutline,
  checkDeckSlide,
} from "./checks.ts";
import { repairDeck2Outline } from "./outline-repair.ts";
import {
  renderDeck2EditTurn,
  renderDeck2OutlineTurn,
  renderDeck2SlideTurn,
  renderDeckEditTurn,
  renderDeckOutlineTurn,
  renderDeckSlideTurn,
} from "./turns.ts";

/**
 * Shared by the three kit skills; the free ones set no such option.
 */
const DECK2_JSON_REPAIR: JsonRepairOptions = { quotes: "repair" };

/** The key that follows the look in an answer, and so may land inside it. */
const afterLook = (key: string): MisplacedKey[] => [{ key, from: ["giaoDien"], to: [] }];
/**
 * The kit look ends in a nested kieu2, so a brace closed too late can leave the next key at either
 * depth. Both places are searched, and the key goes back to the top level.
 */
const afterKitLook = (key: string): MisplacedKey[] => [...afterLook(key), { key, from: ["giaoDien", "kieu2"], to: [] }];

/**
 * Positions count from 1, so one equal to the outline's length is its last slide. With one slide,
 * 1 passes and 2 fails with an error on viTri.
 */
const withinOutline = <Input extends { viTri: number; danBai: unknown[] }>(contract: z.ZodType<Input>) =>
  contract.refine(({ viTri, danBai }) => viTri <= danBai.length, { path: ["viTri"], message: "viTri ngoài dàn bài" });

/**
 * The answer goes to its contract as written, with no repair of slides or look, so broken deck
 * rules come back as problems from checkOutput.
 */
export const deckOutlineSkill: SkillSpec<DeckOutlineInput, DeckOutlineOutput> = {
  skillId: "k12.deck.outline",
  promptFile: "k12.deck.outline.md",
  inputContract: DeckOutlineInput,
  outputContract: DeckOutlineOutput,
  misplacedKeys: afterLook("slides"),
  renderUserTurn: (input) => ({ text: renderDeckOutlineTurn(input) }),
  checkOutput: checkDeckOutline,
};

/**
 * The answer is slide code without a look in it, so no key needs to be moved.
 */
export const deckSlideSkill: SkillSpec<DeckSlideInput, SlideCode> = {
  skillId: "k12.deck.slide",
  promptFile: "k12.deck.slide.md",
  inputContract: withinOutline(DeckSlideInput),
  outputContract: SlideCode,
  renderUserTurn: (input) => ({ text: renderDeckSlideTurn(input) }),
  checkOutput: checkDeckSlide,
};

export const deckEditSkill: SkillSpec<DeckEditInput, DeckEditOutput> = {
  skillId: "k12.deck.edit",
  promptFile: "k12.deck.edit.md",
  inputContract: withinOutline(DeckEditInput),
  outputContract: DeckEditOutput,
  misplacedKeys: afterLook("lamLai"),
  renderUserTurn: (input) => ({ text: renderDeckEditTurn(input) }),
  checkOutput: checkDeckEdit,
};

/**
 * The repair runs inside the output contract, so checkOutput sees slides already brought within
 * the kit's rules. It keeps only the known fields of the look, so slides still lying inside
 * giaoDien would be lost there: they have to be moved out before the contract runs.
 */
export const deck2OutlineSkill: SkillSpec<Kieu2OutlineInput, Kieu2OutlineOutput> = {
  skillId: "k12.deck2.outline",
  promptFile: "k12.deck2.outline.md",
  inputContract: Kieu2OutlineInput,
  outputContract: z.preprocess(repairDeck2Outline, Kieu2OutlineOutput),
  jsonRepair: DECK2_JSON_REPAIR,
  misplacedKeys: afterKitLook("slides"),
  renderUserTurn: (input) => ({ text: renderDeck2OutlineTurn(input) }),
  checkOutput: checkDeck2Outline,
};

/**
 * It shares its output contract with the free slide; what the kit demands beyond that, such as no
 * placeholder left over, is left to checkDeck2Slide.
 */
export const deck2SlideSkill: SkillSpec<Kieu2SlideInput, SlideCode> = {
  skillId: "k12.deck2.slide",
  promptFile: "k12.deck2.slide.md",
  inputContract: withinOutline(Kieu2SlideInput),
  outputContract: SlideCode,
  jsonRepair: DECK2_JSON_REPAIR,
  renderUserTurn: (input) => ({ text: renderDeck2SlideTurn(input) }),
  checkOutput: checkDeck2Slide,
};

/**
 * There is no preprocess step as in the kit outline: a look changed by an edit is judged as
 * written, and a font size in its CSS is reported, not cut out.
 */
export const deck2EditSkill: SkillSpec<Kieu2EditInput, Kieu2EditOutput> = {
  skillId: "k12.deck2.edit",
  promptFile: "k12.deck2.edit.md",
  inputContract: withinOutline(Kieu2EditInput),
  outputContract: Kieu2EditOutput,
  jsonRepair: DECK2_JSON_REPAIR,
  misplacedKeys: afterKitLook("lamLai"),
  renderUserTurn: (input) => ({ text: renderDeck2EditTurn(input) }),
  checkOutput: checkDeck2Edit,
};
