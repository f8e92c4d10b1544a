/*
 * Uploads generated presentations through the template service and checks the stored look, the
 * refusals and the removal. Each file is written to a test folder, and a faked open dialog hands
 * its path to the service, while the picture functions are the real ones. Master, layout, theme
 * and media are put together per test, so a case spells out only the part it is about. The removal
 * test goes through the command handlers, which share one core and one service with the direct
 * calls.
 */
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import sharp from "sharp";
import { expect, test } from "vitest";
import { testFolder } from "#data/testing/store.ts";
import { docxFile, pptxFile, relationshipsXml } from "#worker/testing/office-files.ts";
import { dispatchCommand, mergeHandlerTables } from "../../host/command-host.ts";
import type { ShellServices } from "../../host/shell-services.ts";
import { testCore } from "../../testing/core.ts";
import { templateLookForAi } from "./look.ts";
import * as pictures from "./pixels.ts";
import { DeckTemplates, deckTemplateCommands } from "./service.ts";

const MIB = 1024 * 1024;

const picture = (background: string) =>
  sharp({ create: { width: 8, height: 4, channels: 3, background } })
    .png()
    .toBuffer();
const [navy, white] = [await picture("navy"), await picture("white")];
/**
 * The exact URL can be expected because these pictures are small enough to be kept unscaled.
 */
const urlOf = (png: Buffer) => `data:image/png;base64,${png.toString("base64")}`;

/**
 * The second accent has a value that is no hex colour, and the expected look leaves it out.
 */
const COLOURS = `<a:dk1><a:sysClr lastClr="000000"/></a:dk1><a:dk2><a:srgbClr val="1F497D"/></a:dk2>
  <a:accent1><a:srgbClr val="C00000"/></a:accent1><a:accent2><a:srgbClr val="red"/></a:accent2>`;

/** A presentation of 1000 by 1000, from what stands inside its master, its first layout and its theme. */
const template = ({ master = "", layout = "", colours = COLOURS, fonts = "" }) =>
  pptxFile([], {
    "ppt/slideMasters/slideMaster1.xml": `<p:sldMaster><p:cSld>${master}</p:cSld><p:sldLayoutId r:id="layout"/></p:sldMaster>`,
    "ppt/slideMasters/_rels/slideMaster1.xml.rels": relationshipsXml({
      theme: ["theme", "../theme/own.xml"],
      layout: ["slideLayout", "../layout.xml"],
      ...Object.fromEntries(["navy", "white", "huge", "gif"].map((name) => [name, ["image", `../media/${name}`]])),
    }),
    "ppt/layout.xml": `<p:sldLayout><p:cSld>${layout}</p:cSld></p:sldLayout>`,
    "ppt/theme/own.xml": `<a:theme><a:clrScheme>${colours}</a:clrScheme>${fonts}</a:theme>`,
    "ppt/media/navy": navy,
    "ppt/media/white": white,
    "ppt/media/huge": Buffer.concat([white, Buffer.alloc(2 * MIB)]),
    "ppt/media/gif": "GIF89a",
  });

/**
 * A null file stands for a cancelled dialog: nothing is written and the dialog returns null. Each
 * call makes a new core, so stored templates do not carry over.
 */
function openTemplates(file: Uint8Array | null, name = "Mẫu.pptx") {
  const path = file && join(testFolder(), name);
  if (path) writeFileSync(path, file);
  const core = testCore({
    shell: { ...pictures, showOpenDialog: async () => path } as Partial<ShellServices> as ShellServices,
  });
  return { core, templates: DeckTemplates({ core }) };
}

async function lookOf(file: Uint8Array, name?: string) {
  const { templates } = openTemplates(file, name);
  return templates.look((await templates.upload())!.id)!;
}

/**
 * The slide is 1000 wide, so cx reads as thousandths of its width; each picture has the slide's
 * full height.
 */
const pic = (id: string, cx: number) =>
  `<p:pic><a:blip r:embed="${id}"/><a:xfrm><a:ext cx="${cx}" cy="1000"/></a:xfrm></p:pic>`;
/**
 * The colour is named through the scheme, so finding it means resolving tx2 to the theme's dk2,
 * 1F497D.
 */
const SCHEME_BACKGROUND = '<p:bg><p:bgRef><a:schemeClr val="tx2"/></p:bgRef></p:bg>';

test("a template gives its colours, its fonts, the first picture fit for a logo, and its background", async () => {
  // Only the last of the four is expected as the logo. Before it come a wider picture, one with 2
  // MiB of zeros behind it, and one that is neither PNG nor JPEG.
  const pictures = pic("navy", 300) + pic("huge", 10) + pic("gif", 10) + pic("white", 250);
  const master = `<p:bg><p:bgPr><a:blipFill><a:blip r:embed="navy"/></a:blipFill></p:bgPr></p:bg>${pictures}`;
  const fonts =
    '<a:majorFont><a:latin typeface="+mn-lt"/></a:majorFont><a:minorFont><a:latin typeface=" Arial "/></a:minorFont>';
  // The heading font only refers to the body font, so both come out as Arial, without the spaces
  // around the name. The accent is expected ahead of the dark colours, in lower case.
  expect(await lookOf(template({ master, fonts }), "Trường — tôi.2026.potx")).toEqual({
    ten: "Trường tôi.2026",
    mau: ["#c00000", "#000000", "#1f497d"],
    phong: { tieuDe: "Arial", than: "Arial" },
    logo: urlOf(white),
    nen: { anh: urlOf(navy), mau: null, toi: true },
  });
});

test("only a master without a background takes its first layout's", async () => {
  // The file name consists of spaces before its extension, which leaves nothing after trimming and
  // brings the fallback name.
  const plain = await lookOf(template({ layout: SCHEME_BACKGROUND }), "  .pptx");
  expect(plain).toMatchObject({ ten: "Mẫu PowerPoint", phong: { than: "Be Vietnam Pro" }, logo: null });
  // The background counts as dark: (0.299 × 31 + 0.587 × 73 + 0.114 × 125) / 255 is about 0.26,
  // below 0.5.
  expect(templateLookForAi(plain)).toMatchObject({ coLogo: false, coNen: true, nen: { mau: "#1f497d", toi: true } });
  const gradient = template({ master: "<p:bg><p:bgPr><a:gradFill/></p:bgPr></p:bg>", layout: SCHEME_BACKGROUND });
  // A gradient yields neither colour nor picture but still counts as the master's own background,
  // so the layout's colour must not appear.
  expect((await lookOf(gradient)).nen).toEqual({ anh: null, mau: null });
});

/** Every entry of the archive's directory claims to unpack to 100 bytes. */
function understated(archive: Uint8Array) {
  const bytes = Buffer.from(archive);
  // Finds each central directory record by its signature and overwrites the unpacked size, a
  // little-endian number 24 bytes into the record. The packed data stays as it was.
  for (let at = bytes.indexOf("PK\x01\x02"); at >= 0; at = bytes.indexOf("PK\x01\x02", at + 1))
    bytes.writeUInt32LE(100, at + 24);
  return bytes;
}

// The understated master claims 100 bytes but exceeds 4 MiB once its tags are added, so only
// counting the unpacked bytes can reveal it. The last file is also no archive, yet its size is
// reported because that check runs first.
test.each([
  ["no archive", Buffer.from("xin chào"), "DECK_PPTX_NO_THEME"],
  ["a Word document", docxFile(""), "DECK_PPTX_NO_THEME"],
  ["no master", pptxFile([]), "DECK_PPTX_NO_THEME"],
  ["no colour", template({ colours: "<a:dk1/>" }), "DECK_PPTX_NO_THEME"],
  [
    "a part that unpacks to more than it says",
    understated(template({ master: " ".repeat(4 * MIB) })),
    "DECK_PPTX_NO_THEME",
  ],
  ["too large", Buffer.alloc(12 * MIB + 1), "DOCUMENT_TOO_LARGE"],
])("refused, and nothing stored: %s", async (_, file, code) => {
  const { templates } = openTemplates(file);
  await expect(templates.upload()).rejects.toMatchObject({ code });
  // A refusal must leave no half-stored template behind.
  expect(templates.list()).toEqual([]);
});

test("a removed template leaves the list and the settings, and still dresses its decks", async () => {
  // Cancelling the dialog is not an error: the upload resolves to null.
  expect(await openTemplates(null).templates.upload()).toBeNull();
  // Wrong declared sizes alone do not refuse a file; here the parts really unpack to little, and
  // the upload succeeds.
  const { core, templates } = openTemplates(understated(template({})));
  const handlers = mergeHandlerTables([deckTemplateCommands({ core, templates })]);
  const { id } = (await templates.upload())!;
  // Makes the template the last one used, so that the removal has a setting to clear.
  core.saveMachineSettings({ deckTemplateLast: id });
  const list = () => dispatchCommand(handlers, "listDeckTemplates", {});
  const remove = () => dispatchCommand(handlers, "removeDeckTemplate", { id });
  expect(await list()).toMatchObject({ data: { items: [{ id, ten: "Mẫu", dung: 0 }], last: id } });
  // The removals run one after the other, and the second finds nothing left to remove, which it
  // reports without failing.
  expect([await remove(), await remove()]).toMatchObject([{ data: { removed: true } }, { data: { removed: false } }]);
  expect(await list()).toEqual({ ok: true, data: { items: [], last: null } });
  // Decks that still carry the id must keep their look, so it can be fetched although the list no
  // longer shows it.
  expect([core.machineSettings().deckTemplateLast, templates.look(id)?.ten]).toEqual([null, "Mẫu"]);
});
