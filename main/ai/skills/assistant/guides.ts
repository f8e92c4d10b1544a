/** The kinds of answer that have a written method. A guide travels in the user turn, and only when its kind is asked for. */
import type { AssistantMode } from "#core/assistant/mode.ts";
import { promptText } from "../prompts.ts";

interface SkillGuide {
  /** Of the slash skill that selects the kind. */
  name: string;
  /** How hard a tool on this machine is to think about it. */
  effort: "medium" | "high";
  guide: string;
}

const skillGuide = (name: string, effort: SkillGuide["effort"]): SkillGuide => ({
  name,
  effort,
  guide: promptText(`assistant.guide.${name}.md`).trimEnd(),
});

export const SkillGuides: Partial<Record<AssistantMode, SkillGuide>> = {
  y_tuong: skillGuide("brainstorming", "medium"),
  cham_bai: skillGuide("chambai", "high"),
  chuyen_de: skillGuide("chuyende", "high"),
  de_cuong: skillGuide("decuong", "high"),
  nhan_xet: skillGuide("nhanxet", "medium"),
  phieu_hoc_tap: skillGuide("phieuhoctap", "medium"),
  rubric: skillGuide("rubric", "medium"),
};
