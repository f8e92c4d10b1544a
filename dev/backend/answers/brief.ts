/** Reads a teacher's sentence by its keywords, where the real skill understands it. */
import { type Subject, subjectName } from "#core/base/subjects.ts";
import type { TeachBrief, TeachBriefInput } from "#core/teach/brief-skill.ts";
import { clip, DEMO_MARK } from "./problems/pose.ts";

/** Of two names that begin alike, the longer stands first. */
const SUBJECT_WORDS: [Subject, string][] = [
  ["lichsu-dialy", "lịch sử và địa l[íý]"],
  ["khtn", "khoa học tự nhiên|khtn"],
  ["toan", "toán"],
  ["vatly", "vật l[íý]"],
  ["hoahoc", "h(?:óa|oá) học|môn h(?:óa|oá)"],
  ["sinhhoc", "sinh học|môn sinh"],
  ["tinhoc", "tin học"],
  ["tienganh", "tiếng anh"],
  ["lichsu", "lịch sử"],
  ["dialy", "địa l[íý]"],
  ["gdcd", "giáo dục công dân|gdcd"],
  ["congnghe", "công nghệ"],
  ["nguvan", "ngữ văn|tiếng việt|môn văn"],
];
/**
 * Goes into the larger patterns below. The groups in the table must stay non-capturing, because
 * GRADE reads its number from group 1.
 */
const ANY_SUBJECT = SUBJECT_WORDS.map(([, words]) => words).join("|");

/**
 * "toán 10" and "lớp 10" both give 10. The closing lookahead rejects "lớp 15" rather than reading
 * it as 1.
 */
const GRADE = new RegExp(String.raw`(?:lớp|khối|${ANY_SUBJECT})\s*(1[0-2]|[1-9])(?!\d)`, "iu");
/** What stands around the name of the lesson: the kind of work, subject and grade, and the words that join them. */
const NO_TOPIC = new RegExp(
  String.raw`(?<!\p{L})(?:(?:môn )?(?:${ANY_SUBJECT})(?: \d+)?|(?:cho )?(?:học sinh )?(?:lớp|khối) ?\d+\w*|(?:giúp|cho) (?:tôi|em|mình)|hãy|soạn|làm|tạo|giáo án|bài giảng|(?:và )?(?:bộ )?slides?|bài(?: \d+)?|về|chủ đề|thật đẹp|đẹp)(?!\p{L})`,
  "giu",
);

/**
 * A kind without an entry makes teachBrief return early with the sentence merely tidied.
 */
const WORKS: Partial<Record<TeachBriefInput["loai"], string>> = {
  lesson: "Soạn giáo án",
  deck: "Soạn slide bài giảng",
  bundle: "Soạn giáo án và slide bài giảng",
};

const capitalised = (text: string) => text.charAt(0).toUpperCase() + text.slice(1);
/**
 * Adds a full stop only after a last character that isn't already closing punctuation; empty text
 * stays empty.
 */
const sentence = (text: string) => capitalised(text.trim()).replace(/(?<=[^.?!…])$/, ".");

/**
 * Either part is undefined when not found; the NaN of a missing grade is turned into undefined
 * too.
 */
export function readSubjectAndGrade(text: string) {
  const wish = text.normalize("NFC");
  const mon = SUBJECT_WORDS.find(([, words]) => new RegExp(words, "iu").test(wish))?.[0];
  return { mon, lop: Number(GRADE.exec(wish)?.[1]) || undefined };
}

export function teachBrief({ loai, cau }: TeachBriefInput): TeachBrief {
  const wish = clip(cau.normalize("NFC"), 700);
  const { mon: subject, lop: grade } = readSubjectAndGrade(wish);
  const [mon, lop] = [subject ?? "toan", grade ?? 10];
  const monTen = subjectName(mon, lop);
  const work = WORKS[loai];
  if (!work) return { vietLai: `${DEMO_MARK} ${sentence(wish)}`, mon, monTen, lop, chuDe: "", tenBai: "", thieu: [] };

  // Clauses that consist only of filler are dropped. From "Soạn giáo án Toán 10, hàm số bậc hai,
  // có trò chơi" the first clause vanishes, the second becomes the topic and the third a wish.
  const [first = "", ...wishes] = wish.split(/[,.;]/).filter((clause) => clause.replace(NO_TOPIC, "").trim() !== "");
  const chuDe = capitalised(clip(first.replace(NO_TOPIC, "").replace(/[“”":]/g, ""), 100).trim());
  const request = `${DEMO_MARK} ${work} bài “${chuDe}”, môn ${monTen} lớp ${lop}, dạy trong một tiết 45 phút.`;
  // Holds what was read before the defaults of toan and 10, so thieu still reports a subject or
  // grade that the teacher left out.
  const said = { mon: subject, lop: grade, noi_dung: chuDe };
  return {
    vietLai: chuDe && `${request} ${sentence(wishes.join(","))}`.trim(),
    mon,
    monTen,
    lop,
    chuDe,
    tenBai: chuDe,
    thieu: (["mon", "lop", "noi_dung"] as const).filter((field) => !said[field]),
  };
}
