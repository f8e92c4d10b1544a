/** The installed curriculum: checked once a run, then served from memory to whoever needs its subjects. */
import { createHash } from "node:crypto";
import { readFileSync } from "node:fs";
import { join, resolve, sep } from "node:path";
import type { StandardsStamp } from "#core/artifact/record.ts";
import type { StandardsStatus } from "#core/artifact/view.ts";
import { CURRICULUM_PACKAGE_CODE } from "#core/base/subjects.ts";
import { checkCurriculumPackage, type Hashers, manifestStamp, type SubjectMap } from "#core/exam/curriculum.ts";
import { recordStandardsPack } from "#data/app/standards-packs.ts";
import type { AppCore } from "../host/app-core.ts";
import { recordDiag } from "../host/diagnostics.ts";

export const hashers: Hashers = {
  sha256: (text) => createHash("sha256").update(text, "utf8").digest("hex"),
  bytes: (text) => Buffer.byteLength(text, "utf8"),
};

/** An installed build has the packages in its resources, a development run beside the code that checks them. */
export const standardsRoot = ({ resourcesPath, isPackaged }: { resourcesPath?: string; isPackaged: boolean }) =>
  isPackaged && resourcesPath ? join(resourcesPath, "standards") : join(import.meta.dirname, "../../core/standards");

/** Reads texts below the folder, and nothing outside it. */
export function standardsFileReader(root: string) {
  return (path: string) => {
    const file = resolve(root, path);
    if (!file.startsWith(resolve(root) + sep)) return null;
    try {
      return readFileSync(file, "utf8");
    } catch {
      return null; // The check tells what is missing.
    }
  };
}

interface Standards {
  view: StandardsStatus;
  /** What new versions record of the package; null unless it is valid, as `subjects` is empty then. */
  stamp: StandardsStamp | null;
  subjects: SubjectMap;
}

export function StandardsPack({ core, root = standardsRoot(core) }: { core: AppCore; root?: string }) {
  let loaded: Standards | undefined;

  function reload(): Standards {
    const check = checkCurriculumPackage(standardsFileReader(join(root, CURRICULUM_PACKAGE_CODE)), hashers);
    const manifest = check.status === "missing" ? null : check.manifest;
    const { status, filesChecked } = check;
    const at = core.clock();
    if (manifest && status !== "missing") {
      try {
        const { code, version, checksum } = manifest;
        const record = { code, version, checksum, status, source: "bundled", filesChecked } as const;
        recordStandardsPack(core.store.db(), record, at);
      } catch (error) {
        recordDiag(core, { area: "exam", step: "standards", error });
      }
    }
    loaded = {
      view: {
        code: CURRICULUM_PACKAGE_CODE,
        status,
        version: manifest?.version ?? null,
        checksum: manifest?.checksum ?? null,
        filesChecked,
        checkedAt: at.toISOString(),
      },
      stamp: check.status === "valid" ? manifestStamp(check.manifest) : null,
      subjects: check.status === "valid" ? check.subjects : new Map(),
    };
    return loaded;
  }

  return { get: () => loaded ?? reload(), reload };
}
export type StandardsPack = ReturnType<typeof StandardsPack>;
