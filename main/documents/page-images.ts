/** Pages as pictures for the viewer. The last few stay in memory, for a teacher who leafs back and forth. */
import { CodedError } from "#core/base/coded-error.ts";
import { PageImage } from "#core/documents/page-image.ts";
import { findDocument } from "#data/documents/records.ts";
import type { AppCore } from "../host/app-core.ts";
import { type PageSource, type PageWindowClient, pageSourceOf, toBase64 } from "./engine/page-window-client.ts";
import { errorName, logFailure } from "./log.ts";

const CACHED_PAGES = 12;

export function PageImages({ core, renderer }: { core: AppCore; renderer: Pick<PageWindowClient, "view"> }) {
  /** In the order of their last use. */
  const cache = new Map<string, PageImage>();

  async function draw(documentId: string, source: PageSource, pageNo: number) {
    try {
      const { width, height, jpeg } = await renderer.view(source, pageNo);
      return PageImage.safeParse({ pageNo, width, height, dataUrl: `data:image/jpeg;base64,${toBase64(jpeg)}` }).data;
    } catch (error) {
      logFailure("page image failed:", documentId, pageNo, errorName(error));
      return undefined;
    }
  }

  return {
    /** Null for a page that cannot be drawn. */
    async image(documentId: string, pageNo: number) {
      const document = findDocument(core.store.db(), documentId);
      if (!document) throw new CodedError("DOCUMENT_NOT_FOUND");
      const source = pageSourceOf(core.store, document);
      if (!source || pageNo > document.pageCount) return null;
      const key = `${source.key}:${pageNo}`;
      const image = cache.get(key) ?? (await draw(documentId, source, pageNo));
      if (!image) return null;
      cache.delete(key);
      cache.set(key, image);
      if (cache.size > CACHED_PAGES) cache.delete(cache.keys().next().value!);
      return image;
    },
  };
}
export type PageImages = ReturnType<typeof PageImages>;
