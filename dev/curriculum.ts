/**
 * `npm run curriculum`: writes the curriculum package from its outlines, the plain texts that teachers correct.
 * The same outlines always give the same bytes.
 *
 * An outline (core/standards/outlines/<subject>/<grade>.md) names the grade ("#"), its chapters ("##") and topics
 * ("###"); under a topic stands the spread of questions over the four levels, then one learning outcome a line ("-").
 * The spreads are weights: the package scales those of a chapter to one test.
 */
import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { sum } from "#core/base/lists.ts";
import { CURRICULUM_PACKAGE_CODE, SUBJECT_NAMES, SUBJECTS, type Subject, subjectName } from "#core/base/subjects.ts";
import {
  type CurriculumManifest,
  checkCurriculumPackage,
  curriculumChecksum,
  outcomeCode,
  type PackagedChapter,
  type PackagedTopic,
  type SubjectFile,
  topicKey,
} from "#core/exam/curriculum.ts";
import { hashers } from "#main/exam/standards-pack.ts";

const VERSION = "2026.3";
const SOURCE = "Tóm tắt Chương trình giáo dục phổ thông 2018 do Lessora biên soạn";

const standards = join(import.meta.dirname, "../core/standards");
const outlines = join(standards, "outlines");

const HINT = /^NB (\d+), TH (\d+), VD (\d+), VDC (\d+)$/;

/** Reads one outline; a line that says nothing is refused with its number, so that a slip of the pen is found. */
export function readOutline(text: string, subject: Subject, grade: number): PackagedChapter[] {
  const chapters: PackagedChapter[] = [];
  const lines = text.normalize("NFC").split(/\r?\n/);
  const title = `# ${subjectName(subject, grade)} ${grade}`;
  for (const [at, line] of lines.entries()) {
    const refusal = (why: string) => new Error(`${subject}/${grade}.md, line ${at + 1}: ${why}: ${line}`);
    const chapter = chapters.at(-1);
    const topic = chapter?.topics.at(-1);
    const hint = HINT.exec(line);
    if (at === 0) {
      if (line !== title) throw refusal(`expected "${title}"`);
    } else if (line.startsWith("## ")) {
      chapters.push({ index: chapters.length + 1, name: line.slice(3).trim(), topics: [] });
    } else if (line.startsWith("### ")) {
      if (!chapter) throw refusal("a topic before the first chapter");
      const index = chapter.topics.length + 1;
      const key = topicKey(chapter.index, index);
      chapter.topics.push({ index, key, name: line.slice(4).trim(), hint: [0, 0, 0, 0], yccd: [] });
    } else if (hint) {
      if (!topic || topic.yccd.length > 0) throw refusal("a spread of questions must follow its topic");
      topic.hint = [Number(hint[1]), Number(hint[2]), Number(hint[3]), Number(hint[4])];
    } else if (line.startsWith("- ")) {
      if (!chapter || !topic) throw refusal("an outcome before the first topic");
      const ma = outcomeCode(subject, grade, chapter.index, topic.index, topic.yccd.length + 1);
      topic.yccd.push({ ma, text: line.slice(2).trim() });
    } else if (line.trim() !== "") throw refusal("not understood");
  }
  for (const { name, topics } of chapters) {
    if (topics.length === 0) throw new Error(`${subject}/${grade}.md: no topic in chapter "${name}"`);
    for (const topic of topics) {
      if (topic.yccd.length === 0) throw new Error(`${subject}/${grade}.md: no outcome in topic "${topic.name}"`);
      if (topic.hint.every((count) => count === 0)) {
        throw new Error(`${subject}/${grade}.md: no spread of questions in topic "${topic.name}"`);
      }
    }
  }
  return chapters;
}

/** The questions of a test on one chapter. */
const chapterQuestions = (grade: number) => (grade <= 5 ? 10 : 20);

/** Whole shares of `total` in the proportions of the weights, by Sainte-Laguë's method; none is below `least`. */
function apportion(total: number, weights: number[], least: number) {
  const shares = weights.map(() => least);
  while (sum(shares) < total) {
    const claims = weights.map((weight, at) => weight / (2 * shares[at]! + 1));
    shares[claims.indexOf(Math.max(...claims))]! += 1;
  }
  return shares;
}

/** Topics and levels both keep their proportions, and every topic a question. */
function scaleHints(chapter: PackagedChapter, grade: number): PackagedChapter {
  const weights = chapter.topics.map(({ hint }) => hint);
  const topicRoom = apportion(chapterQuestions(grade), weights.map(sum), 1);
  const levelWeights = [0, 1, 2, 3].map((level) => sum(weights.map((hint) => hint[level]!)));
  const levelRoom = apportion(sum(topicRoom), levelWeights, 0);

  const topics = chapter.topics.map((topic): PackagedTopic => ({ ...topic, hint: [0, 0, 0, 0] }));
  // The rare levels choose first, while the topics that suit them still have room.
  for (const level of [3, 2, 1, 0]) {
    const owed = weights.map((hint, at) => (topicRoom[at]! * hint[level]!) / (sum(hint.slice(0, level + 1)) || 1));
    for (let left = levelRoom[level]!; left > 0; left -= 1) {
      const claims = owed.map((claim, at) => (topicRoom[at]! > 0 ? claim : Number.NEGATIVE_INFINITY));
      const at = claims.indexOf(Math.max(...claims));
      owed[at]! -= 1;
      topicRoom[at]! -= 1;
      topics[at]!.hint[level]! += 1;
    }
  }
  return { ...chapter, topics };
}

/** The package's files by their path within it. */
export function buildPackage(): Map<string, string> {
  const texts = new Map<string, string>();
  for (const code of SUBJECTS) {
    const grades = readdirSync(join(outlines, code))
      .map((file) => Number.parseInt(file, 10))
      .sort((a, b) => a - b)
      .map((grade) => {
        const outline = readFileSync(join(outlines, code, `${grade}.md`), "utf8");
        return { grade, chapters: readOutline(outline, code, grade).map((chapter) => scaleHints(chapter, grade)) };
      });
    const file: SubjectFile = { format: 1, code, name: SUBJECT_NAMES[code], grades };
    texts.set(`subjects/${code}.json`, `${JSON.stringify(file, null, 1)}\n`);
  }
  const files = [...texts]
    .map(([path, text]) => ({ path, sha256: hashers.sha256(text), bytes: hashers.bytes(text) }))
    .sort((a, b) => (a.path < b.path ? -1 : 1));
  const manifest: CurriculumManifest = {
    format: 1,
    code: CURRICULUM_PACKAGE_CODE,
    version: VERSION,
    source: SOURCE,
    files,
    checksum: curriculumChecksum(files, hashers),
  };
  texts.set("MANIFEST.json", `${JSON.stringify(manifest, null, 1)}\n`);

  const check = checkCurriculumPackage((path) => texts.get(path) ?? null, hashers);
  if (check.status !== "valid") throw new Error(`The outlines give no valid package: ${JSON.stringify(check)}`);
  return texts;
}

if (import.meta.main) {
  const target = join(standards, CURRICULUM_PACKAGE_CODE);
  const texts = buildPackage();
  rmSync(target, { recursive: true, force: true });
  mkdirSync(join(target, "subjects"), { recursive: true });
  for (const [path, text] of texts) writeFileSync(join(target, path), text);
  console.log(`${texts.size} files written to ${target}`);
}
