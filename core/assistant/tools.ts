/**
 * The tools that a teacher calls by typing a slash and a name in the chat box. The interface lists them; the main
 * process lets a suggestion of the assistant start with one.
 */

import { LEVELS, type Level } from "../base/vocabularies.ts";
import type { AssistantMode } from "./mode.ts";

/**
 * The tuple is the one source of the group names: `SlashSkillGroup` is derived from it, and `as
 * const` keeps the four literals from widening to plain strings. The entries of `SlashSkills`
 * stand in this same order of groups.
 */
export const SLASH_SKILL_GROUPS = ["soan-day", "kiem-tra", "chu-nhiem", "chuyen-mon"] as const;
export type SlashSkillGroup = (typeof SLASH_SKILL_GROUPS)[number];

/**
 * Being a `Record` over the union, this needs a label for each group: a name added to the tuple
 * alone does not compile until it is worded here too.
 */
export const SLASH_SKILL_GROUP_LABELS: Record<SlashSkillGroup, string> = {
  "soan-day": "Soạn dạy",
  "kiem-tra": "Kiểm tra, đánh giá",
  "chu-nhiem": "Chủ nhiệm",
  "chuyen-mon": "Chuyên môn",
};

/**
 * Check `action.kind` before reading on: `tool` exists only beside "tool", and `kieu` only beside
 * "kieu".
 */
export type SlashSkill = {
  /** Typed after the slash. */
  name: string;
  /**
   * Worded with accents and blanks, while the names in the list are unaccented lowercase letters
   * without a gap, as "giaoan" beside "Giáo án".
   */
  title: string;
  /** What it makes, in one line. */
  description: string;
  group: SlashSkillGroup;
  /** The kinds of project that offer it. */
  levels: readonly Level[];
  /** A tool opens the creation of an artifact; the others set the mode of the next answer. */
  action: { kind: "tool"; tool: "lesson" | "deck" | "exam" } | { kind: "kieu"; kieu: AssistantMode };
};

/**
 * Names are plain strings to the compiler, so it would not notice two entries with the same one;
 * here they all differ. A name is not the mode it sets: "brainstorming" sets "y_tuong", and
 * "chambai" sets "cham_bai", the mode for which `asksForWholeDocument` answers true without
 * reading the message. Entries with `LEVELS` follow that list when it changes, whereas those that
 * spell out "k12" or "course" must be edited by hand. The three that open an artifact are offered
 * for "k12" alone.
 */
export const SlashSkills: readonly SlashSkill[] = [
  {
    name: "giaoan",
    title: "Giáo án",
    description: "Kế hoạch bài dạy theo CV 5512",
    group: "soan-day",
    levels: ["k12"],
    action: { kind: "tool", tool: "lesson" },
  },
  {
    name: "slides",
    title: "Slide",
    description: "Slide bài giảng cho một tiết",
    group: "soan-day",
    levels: ["k12"],
    action: { kind: "tool", tool: "deck" },
  },
  {
    name: "phieuhoctap",
    title: "Phiếu học tập",
    description: "Phiếu học tập cho một hoạt động, kèm đáp án",
    group: "soan-day",
    levels: ["k12"],
    action: { kind: "kieu", kieu: "phieu_hoc_tap" },
  },
  {
    name: "minhhoa",
    title: "Minh họa",
    description: "Hình, sơ đồ, bảng, đồ thị",
    group: "soan-day",
    levels: LEVELS,
    action: { kind: "kieu", kieu: "minh_hoa" },
  },
  {
    name: "giaibai",
    title: "Giải bài",
    description: "Lời giải từng bước",
    group: "soan-day",
    levels: LEVELS,
    action: { kind: "kieu", kieu: "giai_bai" },
  },
  {
    name: "brainstorming",
    title: "Lên ý tưởng",
    description: "Cùng nghĩ ý tưởng, đưa vài hướng để chọn",
    group: "soan-day",
    levels: LEVELS,
    action: { kind: "kieu", kieu: "y_tuong" },
  },
  {
    name: "kiemtra",
    title: "Đề kiểm tra",
    description: "Đề kèm ma trận, bản đặc tả, đáp án và kiểm chứng",
    group: "kiem-tra",
    levels: ["k12"],
    action: { kind: "tool", tool: "exam" },
  },
  {
    name: "cauhoi",
    title: "Câu hỏi",
    description: "Câu hỏi trắc nghiệm củng cố",
    group: "kiem-tra",
    levels: LEVELS,
    action: { kind: "kieu", kieu: "cau_hoi" },
  },
  {
    name: "decuong",
    title: "Đề cương",
    description: "Đề cương ôn tập, hoặc đề cương chi tiết học phần",
    group: "kiem-tra",
    levels: ["k12", "course"],
    action: { kind: "kieu", kieu: "de_cuong" },
  },
  {
    name: "rubric",
    title: "Rubric",
    description: "Tiêu chí chấm theo mức, tổng đúng thang điểm",
    group: "kiem-tra",
    levels: LEVELS,
    action: { kind: "kieu", kieu: "rubric" },
  },
  {
    name: "chambai",
    title: "Chấm bài",
    description: "Chấm bài theo đáp án hoặc rubric, kèm nhận xét",
    group: "kiem-tra",
    levels: ["k12", "course"],
    action: { kind: "kieu", kieu: "cham_bai" },
  },
  {
    name: "nhanxet",
    title: "Nhận xét học sinh",
    description: "Nhận xét học bạ, sổ liên lạc theo TT 22",
    group: "chu-nhiem",
    levels: ["k12"],
    action: { kind: "kieu", kieu: "nhan_xet" },
  },
  {
    name: "chuyende",
    title: "Chuyên đề",
    description: "Chuyên đề dạy học hoặc chuyên đề sinh hoạt tổ",
    group: "chuyen-mon",
    levels: ["k12", "course"],
    action: { kind: "kieu", kieu: "chuyen_de" },
  },
  {
    name: "nghiencuu",
    title: "Nghiên cứu sâu",
    description: "Báo cáo có dẫn nguồn",
    group: "chuyen-mon",
    levels: LEVELS,
    action: { kind: "kieu", kieu: "nghien_cuu" },
  },
];
