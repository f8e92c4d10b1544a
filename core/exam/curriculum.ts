/**
 * The national curriculum as the application ships it: a manifest and one file a subject, holding for each grade its
 * chapters, their topics and the learning outcomes ("yêu cầu cần đạt"). Here is the form of these files, the check that
 * decides whether the installed package can be trusted, and the look-ups that both processes make in it.
 */
import { z } from "zod";
import {
  CURRICULUM_PACKAGE_CODE,
  STANDARDS_VERSION_PATTERN,
  SUBJECT_NAMES,
  SUBJECTS,
  Subject,
} from "../base/subjects.ts";
import { TrimmedText, Utf16Text } from "../base/utf16-text.ts";
import { Count, Sha256Hex } from "../base/values.ts";

const subjectPath = (code: Subject) => `subjects/${code}.json`;

const CurriculumFile = z.strictObject({
  path: z.string().refine((path) => SUBJECTS.some((code) => subjectPath(code) === path)),
  sha256: Sha256Hex,
  bytes: Count,
});
export type CurriculumFile = z.infer<typeof CurriculumFile>;

/** Paths ascend strictly, which also makes them unique. */
export const CurriculumManifest = z.strictObject({
  format: z.literal(1),
  code: z.literal(CURRICULUM_PACKAGE_CODE),
  version: z.string().regex(STANDARDS_VERSION_PATTERN),
  source: Utf16Text(1, 200),
  files: z
    .array(CurriculumFile)
    .min(1)
    .max(SUBJECTS.length)
    .refine((files) => files.every((file, at) => at === 0 || files[at - 1]!.path < file.path)),
  checksum: Sha256Hex,
});
export type CurriculumManifest = z.infer<typeof CurriculumManifest>;

const Name = TrimmedText(200);
const HintCount = z.int().min(0).max(60);

export const PackagedTopic = z.strictObject({
  index: z.int(),
  /** Names the topic within its grade, as in c2t3. */
  key: z.string(),
  name: Name,
  /** Suggested counts of questions, by cognitive level. */
  hint: z.tuple([HintCount, HintCount, HintCount, HintCount]),
  yccd: z.array(z.strictObject({ ma: z.string(), text: TrimmedText(2000) })).max(40),
});
export type PackagedTopic = z.infer<typeof PackagedTopic>;

export const PackagedChapter = z.strictObject({
  index: z.int(),
  name: Name,
  topics: z.array(PackagedTopic).max(99),
});
export type PackagedChapter = z.infer<typeof PackagedChapter>;

/** Indexes, topic keys and outcome codes all follow from the place in the file, and must. */
export const SubjectFile = z
  .strictObject({
    format: z.literal(1),
    code: Subject,
    name: z.string(),
    grades: z
      .array(z.strictObject({ grade: z.int().min(1).max(12), chapters: z.array(PackagedChapter).max(99) }))
      .max(12),
  })
  .refine((file) => file.name === SUBJECT_NAMES[file.code])
  .refine(({ grades }) => grades.every(({ grade }, at) => at === 0 || grades[at - 1]!.grade < grade))
  .refine(({ code, grades }) =>
    grades.every(({ grade, chapters }) =>
      chapters.every(
        (chapter, c) =>
          chapter.index === c + 1 &&
          chapter.topics.every(
            (topic, t) =>
              topic.index === t + 1 &&
              topic.key === topicKey(chapter.index, topic.index) &&
              topic.yccd.every(({ ma }, n) => ma === outcomeCode(code, grade, chapter.index, topic.index, n + 1)),
          ),
      ),
    ),
  );
export type SubjectFile = z.infer<typeof SubjectFile>;

export type SubjectMap = ReadonlyMap<Subject, SubjectFile>;

export const topicKey = (chapter: number, topic: number) => `c${chapter}t${topic}`;

export const outcomeCode = (subject: Subject, grade: number, chapter: number, topic: number, position: number) =>
  [subject, grade, chapter, topic, position].join(".");

/** Both work on the text's UTF-8 bytes. */
export type Hashers = { sha256(text: string): string; bytes(text: string): number };

export type CurriculumCheck =
  | { status: "missing"; filesChecked: 0 }
  | { status: "broken"; reason: "manifest"; manifest: null; filesChecked: 0 }
  | {
      status: "broken";
      reason: "missing_file" | "hash" | "checksum" | "schema";
      manifest: CurriculumManifest;
      filesChecked: number;
    }
  | { status: "valid"; manifest: CurriculumManifest; subjects: SubjectMap; filesChecked: number };

/** One line a file, each ended by a line feed. */
export const curriculumChecksum = (files: readonly CurriculumFile[], hashers: Hashers) =>
  hashers.sha256(files.map(({ path, sha256, bytes }) => `${path}\t${sha256}\t${bytes}\n`).join(""));

/** Judges a package by what `read` finds in it. The reason told is the first problem met; nothing here throws. */
export function checkCurriculumPackage(read: (path: string) => string | null, hashers: Hashers): CurriculumCheck {
  const manifestText = read("MANIFEST.json");
  if (manifestText === null) return { status: "missing", filesChecked: 0 };
  const manifest = parseAs(CurriculumManifest, manifestText);
  if (!manifest) return { status: "broken", reason: "manifest", manifest: null, filesChecked: 0 };

  const broken = (reason: "missing_file" | "hash" | "checksum" | "schema") =>
    ({ status: "broken", reason, manifest, filesChecked }) as const;

  let filesChecked = 0;
  let fileProblem: "missing_file" | "hash" | undefined;
  const texts: string[] = [];
  for (const file of manifest.files) {
    const text = read(file.path);
    if (text === null) {
      fileProblem ??= "missing_file";
      continue;
    }
    filesChecked += 1;
    texts.push(text);
    if (hashers.sha256(text) !== file.sha256 || hashers.bytes(text) !== file.bytes) fileProblem ??= "hash";
  }
  if (fileProblem) return broken(fileProblem);
  if (curriculumChecksum(manifest.files, hashers) !== manifest.checksum) return broken("checksum");

  const subjects = new Map<Subject, SubjectFile>();
  for (const [at, { path }] of manifest.files.entries()) {
    const subject = parseAs(SubjectFile, texts[at]!);
    if (!subject || subjectPath(subject.code) !== path) return broken("schema");
    subjects.set(subject.code, subject);
  }
  return { status: "valid", manifest, subjects, filesChecked };
}

function parseAs<Schema extends z.ZodType>(schema: Schema, text: string): z.infer<Schema> | undefined {
  try {
    return schema.safeParse(JSON.parse(text)).data;
  } catch {
    return undefined; // no JSON at all: as damaged as any other content
  }
}

/** What every exam, lesson plan and deck version records of the package that it was made from. */
export const manifestStamp = ({ code, version, checksum }: CurriculumManifest) => ({ code, version, checksum });

/** The package's subjects in the usual order, each with the grades that have content. */
export const listSubjects = (subjects: SubjectMap) =>
  SUBJECTS.flatMap((code) => {
    const file = subjects.get(code);
    if (!file) return [];
    const grades = file.grades.filter(({ chapters }) => chapters.length > 0).map(({ grade }) => grade);
    return [{ code, name: file.name, grades }];
  });

export const chaptersOf = (file: SubjectFile | undefined, grade: number): readonly PackagedChapter[] =>
  file?.grades.find((entry) => entry.grade === grade)?.chapters ?? [];

export const hasCurriculum = ({ mon, lop }: { mon: Subject; lop: number }, subjects: SubjectMap) =>
  listSubjects(subjects).some(({ code, grades }) => code === mon && grades.includes(lop));
