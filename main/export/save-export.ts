/** The road of every exported file: the save dialog, the bytes, a write that is whole or not at all, and an id to show it by. */
import { randomUUID } from "node:crypto";
import { basename } from "node:path";
import { CodedError } from "#core/base/coded-error.ts";
import { writeFileAtomicAsync } from "#data/base/disk.ts";
import type { AppCore } from "../host/app-core.ts";
import type { ShellServices } from "../host/shell-services.ts";
import type { PrintAssets } from "./print-assets.ts";

/** The files written in this run. The interface knows them by id only, and so cannot have any other path opened. */
export function ExportRegistry(shell: Pick<ShellServices, "showItemInFolder">) {
  const paths = new Map<string, string>();
  return {
    remember(path: string) {
      const exportId = randomUUID();
      paths.set(exportId, path);
      return exportId;
    },
    /** Shows the file in its folder; false for an id that is not of this run. */
    reveal(exportId: string) {
      const path = paths.get(exportId);
      if (path !== undefined) shell.showItemInFolder(path);
      return path !== undefined;
    },
  };
}
export type ExportRegistry = ReturnType<typeof ExportRegistry>;

/** What every exporter is built on. */
export interface ExportContext {
  core: AppCore;
  assets: PrintAssets;
  registry: ExportRegistry;
}

const FILTER_NAMES = { pdf: "PDF", docx: "Word", pptx: "PowerPoint", xlsx: "Excel" };

interface ExportRequest {
  /** Under which a failure is logged. */
  area: string;
  format: keyof typeof FILTER_NAMES;
  defaultName: string;
  /** Called once the teacher has chosen where. */
  produce(): Promise<Uint8Array>;
}

/**
 * A closed dialog changes nothing. A refusal of `produce` is passed on; any other failure is logged and becomes
 * "EXPORT_FAILED", of the field "file" where that cannot be written. What was there before stays as it was.
 */
export async function saveExport(
  { core, registry }: Omit<ExportContext, "assets">,
  { area, format, defaultName, produce }: ExportRequest,
) {
  const target = await core.shell.showSaveDialog({
    defaultName,
    filterName: FILTER_NAMES[format],
    extensions: [format],
  });
  if (target === null) return { saved: false } as const;
  let bytes: Uint8Array | undefined;
  try {
    bytes = await produce();
    await writeFileAtomicAsync(target, bytes);
  } catch (error) {
    if (error instanceof CodedError) throw error;
    core.diag.record({ area, step: "export", error });
    throw new CodedError("EXPORT_FAILED", bytes && { field: "file" });
  }
  return { saved: true, fileName: basename(target), exportId: registry.remember(target) } as const;
}
