/** The answer modes and the slash skills that a screen offers. */
import { AssistantMode } from "#core/assistant/mode.ts";
import { SLASH_SKILL_GROUPS, type SlashSkill, SlashSkills } from "#core/assistant/tools.ts";
import { foldAccents } from "#core/base/plain-text.ts";
import type { Level } from "#core/base/vocabularies.ts";
import type { AssistantActions, ScreenContext } from "../store.ts";

type OfferedMode = Exclude<AssistantMode, "ban_nghe">;

export const isOfferedMode = (mode: AssistantMode): mode is OfferedMode => mode !== "ban_nghe";
export const offeredModes = AssistantMode.options.filter(isOfferedMode);

const fitsLevel = ({ levels }: SlashSkill, level: Level | undefined) => !level || levels.includes(level);

export function modeAllowedAtLevel(mode: AssistantMode, level: Level | undefined) {
  const skill = SlashSkills.find(({ action }) => action.kind === "kieu" && action.kieu === mode);
  return !skill || fitsLevel(skill, level);
}

const modeDots: Record<OfferedMode, string> = {
  tro_chuyen: "chat",
  giai_bai: "solve",
  cau_hoi: "quiz",
  nghien_cuu: "research",
  minh_hoa: "draw",
  de_cuong: "exam",
  chuyen_de: "research",
  y_tuong: "quiz",
  nhan_xet: "lesson",
  phieu_hoc_tap: "lesson",
  rubric: "exam",
  cham_bai: "exam",
};

const dotClass = (suffix: string) => `lx-as-kieu__dot lx-as-kieu__dot--${suffix}`;
export const modeDotClass = (mode: AssistantMode) => dotClass(isOfferedMode(mode) ? modeDots[mode] : "chat");
export const skillDotClass = ({ action }: SlashSkill) =>
  action.kind === "kieu" ? modeDotClass(action.kieu) : dotClass(action.tool === "deck" ? "draw" : action.tool);

export type SlashRow = { skill: SlashSkill; disabled: boolean; run(): void };

/** In the order in which they are shown. A tool only opens a dialog, which needs no AI. */
export function slashRows(
  context: ScreenContext | null,
  actions: AssistantActions | null,
  pickKieu: (mode: AssistantMode) => void,
  locked: boolean,
) {
  const project = context?.project;
  const skills = SLASH_SKILL_GROUPS.flatMap((group) => SlashSkills.filter((skill) => skill.group === group));
  return skills.flatMap((skill): SlashRow[] => {
    const { action } = skill;
    if (!fitsLevel(skill, project?.level)) return [];
    if (action.kind === "kieu")
      return isOfferedMode(action.kieu) ? [{ skill, disabled: locked, run: () => pickKieu(action.kieu) }] : [];
    if (!actions || project?.archived) return [];
    return [{ skill, disabled: false, run: () => actions.openTool(action.tool, context?.projectId ?? null) }];
  });
}

export function filterSlashRows(rows: SlashRow[], query: string) {
  const wanted = foldAccents(query.trim());
  return rows.filter(({ skill }) => [skill.name, skill.title].some((text) => foldAccents(text).includes(wanted)));
}
