/** The PowerPoint templates that the teacher has uploaded, and their commands. */
import { randomUUID } from "node:crypto";
import type { DeckTemplateRow } from "#core/teach/deck-template.ts";
import {
  countDeckTemplateUses,
  findDeckTemplate,
  insertDeckTemplate,
  listActiveDeckTemplates,
  markDeckTemplateRemoved,
} from "#data/artifact/deck-templates.ts";
import type { AppCore } from "../../host/app-core.ts";
import { wrapCommands } from "../../host/command-host.ts";

/** The contract's limit. Older templates come back into the list as newer ones are removed. */
const MAX_LISTED = 200;
const SWATCH_COLOURS = 4;

export function DeckTemplates({ core }: { core: AppCore }) {
  const { db } = core.store;
  return {
    /** Null when the teacher chose no file. */
    async upload() {
      const path = await core.shell.showOpenDialog({ filterName: "PowerPoint", extensions: ["pptx", "potx"] });
      if (path === null) return null;
      const { readTemplateFile } = await import("./read-file.ts");
      const look = await readTemplateFile(path, core.shell);
      const { id } = insertDeckTemplate(db(), { id: randomUUID(), look, at: core.clock() });
      return { id };
    },

    /** Newest first. */
    list: (): DeckTemplateRow[] =>
      listActiveDeckTemplates(db()).map(({ id, look }) => ({
        id,
        ten: look.ten,
        mau: look.mau.slice(0, SWATCH_COLOURS),
        dung: countDeckTemplateUses(db(), id),
      })),

    /** Takes it off the list, and answers whether it was on it. Decks that were made with it keep their look. */
    remove(id: string) {
      const wasListed = markDeckTemplateRemoved(db(), id, core.clock());
      if (core.machineSettings().deckTemplateLast === id) core.saveMachineSettings({ deckTemplateLast: null });
      return wasListed;
    },

    /** Of a removed template too. */
    look: (id: string) => findDeckTemplate(db(), id)?.look ?? null,
  };
}
export type DeckTemplates = ReturnType<typeof DeckTemplates>;

export function deckTemplateCommands({ core, templates }: { core: AppCore; templates: DeckTemplates }) {
  return wrapCommands({
    listDeckTemplates() {
      const items = templates.list().slice(0, MAX_LISTED);
      const { deckTemplateLast } = core.machineSettings();
      return { items, last: items.find(({ id }) => id === deckTemplateLast)?.id ?? null };
    },
    uploadDeckTemplate: async () => (await templates.upload()) ?? { id: null },
    removeDeckTemplate({ id }) {
      const removed = templates.remove(id);
      core.emit("settings");
      return { removed };
    },
  });
}
