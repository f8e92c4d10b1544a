/**
 * `npm run curriculum`: writes the curriculum package from its outlines, the plain texts that teachers correct.
 * The same outlines always give the same bytes.
 *
 * An outline (core/standards/outlines/<subject>/<grade>.md) names the grade ("#"), its chapters ("##") and topics
 * ("###"); under a topic stands the spread of questions over the four levels, then one learning outcome a line ("-").
 */
import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { CURRICULUM_PACKAGE_CODE, SUBJECT_NAMES, SUBJECTS, type Subject, subjectName } from "#core/base/subjects.ts";
import {
  type CurriculumManifest,
  checkCurriculumPackage,
  curriculumChecksum,
  outcomeCode,
  type PackagedChapter,
  type SubjectFile,
  topicKey,
} from "#core/exam/curriculum.ts";
import { hashers } from "#main/exam/standards-pack.ts";

const VERSION = "2026.2";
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

/** The package's files by their path within it. */
export function buildPackage(): Map<string, string> {
  const texts = new Map<string, string>();
  for (const code of SUBJECTS) {
    const grades = readdirSync(join(outlines, code))
      .map((file) => Number.parseInt(file, 10))
      .sort((a, b) => a - b)
      .map((grade) => {
        const outline = readFileSync(join(outlines, code, `${grade}.md`), "utf8");
        return { grade, chapters: readOutline(outline, code, grade) };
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
