import { documentIdOf } from "#core/documents/reading.ts";
import { lazyScreen } from "../../shell/lazy-screen.tsx";
import { useAssistant } from "../store.ts";

const SourceViewer = lazyScreen(
  async () => (await import("../../screens/documents/viewer/SourceViewer.tsx")).SourceViewer,
);

/** The source document, opened at the block that an answer cites. */
export function CitedSource({ blockId, onClose }: { blockId: string; onClose: () => void }) {
  const archived = useAssistant(({ screen }) => screen?.project?.archived ?? false);
  return (
    <SourceViewer
      documentId={documentIdOf(blockId)}
      initialTab="passages"
      focusBlock={blockId}
      archived={archived}
      onClose={onClose}
    />
  );
}
