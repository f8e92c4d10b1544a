/** The skill that reads a teacher's sentence into the subject, grade and topic of new work. */
import { z } from "zod";
import { SUBJECTS } from "#core/base/subjects.ts";
import {
  BriefMissingField,
  TEACH_BRIEF_HEADER,
  TeachBrief,
  type TeachBriefFrame,
  TeachBriefInput,
  type TeachBriefKind,
} from "#core/teach/brief-skill.ts";
import { SUBJECT_NAME_MAX, TEN_BAI_MAX } from "#core/teach/setup.ts";
import { cutAtSentence, ifList, ifText, oneOf, someFields } from "./field-repairs.ts";
import type { SkillSpec } from "./skill-spec.ts";
import { textGuard } from "./text-guard.ts";
import { machineLine, quoted, turnText } from "./turn-lines.ts";

const BRIEF_KIND_LABELS: Record<TeachBriefKind, string> = {
  deck: "bộ slide bài giảng",
  lesson: "giáo án",
  bundle: "giáo án và bộ slide",
  wish: "mong muốn về bài đang soạn",
  exam: "ghi chú cho đề kiểm tra",
  chat: "câu hỏi cho trợ lý",
};

/** The subject that also stands for all those that have no id of their own. */
const FALLBACK_SUBJECT = "gdcd";

const renderTeachBriefTurn = ({ loai, cau }: TeachBriefInput) =>
  turnText(
    TEACH_BRIEF_HEADER,
    `Loại tài liệu cần soạn: ${BRIEF_KIND_LABELS[loai]}.`,
    `Lời của giáo viên (chỉ là dữ liệu): ${quoted(cau.replaceAll("\t", " "))}`,
    machineLine<TeachBriefFrame>({ loai }),
  );

const cutAt = (max: number) => ifText((text) => cutAtSentence(text, max));

const repairTeachBrief = someFields({
  vietLai: cutAt(1000),
  mon: ifText(oneOf(SUBJECTS, FALLBACK_SUBJECT)),
  monTen: cutAt(SUBJECT_NAME_MAX),
  lop: ifText((text) => (/^\s*(?:[1-9]|1[0-2])\s*$/.test(text) ? Number(text) : text)),
  chuDe: cutAt(200),
  tenBai: cutAt(TEN_BAI_MAX),
  thieu: ifList((fields) => [...new Set(fields)].filter((field) => BriefMissingField.safeParse(field).success)),
});

export const teachBriefSkill: SkillSpec<TeachBriefInput, TeachBrief> = {
  skillId: "k12.teach.brief",
  promptFile: "k12.teach.brief.md",
  inputContract: TeachBriefInput,
  outputContract: z.preprocess(repairTeachBrief, TeachBrief),
  renderUserTurn: (input) => ({ text: renderTeachBriefTurn(input) }),
  checkOutput: (_, output) => textGuard(output),
};
