import "./SourceViewer.css";
import { useId, useState } from "react";
import type { DocumentView } from "#core/documents/view.ts";
import { Banner } from "../../../kit/Banner.tsx";
import { Button } from "../../../kit/Button.tsx";
import { Card } from "../../../kit/Card.tsx";
import { ErrorState } from "../../../kit/ErrorState.tsx";
import { Loading } from "../../../kit/Loading.tsx";
import { Modal } from "../../../kit/Modal.tsx";
import { Pill } from "../../../kit/Pill.tsx";
import { Segmented } from "../../../kit/Segmented.tsx";
import { useCommandQuery } from "../../../shell/use-command-query.ts";
import { errorMessage } from "../../../texts/error-messages.ts";
import { sourceTexts } from "../../../texts/source-texts.ts";
import {
  documentReadSummary,
  documentStatusLabel,
  documentStatusTone,
  hasUnreadDocxObjects,
  pageWarnings,
  unreadScanPages,
} from "../state.ts";
import { SourceContentTab } from "./SourceContentTab.tsx";
import { SourcePassagesTab } from "./SourcePassagesTab.tsx";

const TABS = [
  { value: "content", label: sourceTexts.tabContent },
  { value: "passages", label: sourceTexts.tabPassages },
] as const;

/** One source document as it was read, and as it was cut for the AI. A citation opens it on its `focusBlock`. */
export function SourceViewer({
  documentId,
  initialTab = "content",
  focusBlock,
  archived = false,
  onClose,
}: {
  documentId: string;
  initialTab?: (typeof TABS)[number]["value"];
  focusBlock?: string;
  archived?: boolean;
  onClose: () => void;
}) {
  const { data, error, reload } = useCommandQuery("getDocument", { documentId }, { domains: ["documents"] });
  const [tab, setTab] = useState(initialTab);
  const titleId = useId();
  const isGone = error?.code === "DOCUMENT_NOT_FOUND";
  const view = isGone ? undefined : data;
  const title = view?.document.name ?? sourceTexts.cardTitle;
  return (
    <Modal labelledBy={titleId} size="xl" onRequestClose={onClose}>
      <div className="lx-viewer">
        <header className="lx-viewer__head">
          <div className="lx-viewer__about">
            <h2 id={titleId} className="ui-dialog__title ui-cut" title={title}>
              {title}
            </h2>
            {view && (
              <p className="lx-viewer__state">
                <Pill tone={documentStatusTone(view.document)}>{documentStatusLabel(view.document)}</Pill>
                {documentReadSummary(view.document)}
              </p>
            )}
          </div>
          {view && <Segmented label={sourceTexts.views} value={tab} options={TABS} onChange={setTab} />}
        </header>
        <div className="lx-viewer__notes">
          {isGone && <Banner tone="error">{errorMessage(error.code, error)}</Banner>}
          {error && !isGone && <ErrorState message={errorMessage(error.code, error)} onRetry={reload} />}
          {view && <Notes {...view} />}
        </div>
        <div className="lx-viewer__body">
          {!view && !error && <Loading />}
          {view && tab === "content" && <SourceContentTab view={view} />}
          {view && tab === "passages" && <SourcePassagesTab view={view} archived={archived} focusBlock={focusBlock} />}
        </div>
        <footer className="lx-viewer__foot">
          <ul>{view && checkLines(view).map((line) => <li key={line}>{line}</li>)}</ul>
          <Button variant="secondary" onClick={onClose}>
            {sourceTexts.close}
          </Button>
        </footer>
      </div>
    </Modal>
  );
}

function Notes(view: DocumentView) {
  const { document, blocks, overview } = view;
  const warnings = pageWarnings(view);
  const waiting = unreadScanPages(document);
  return (
    <>
      {waiting > 0 && <Banner tone="info">{sourceTexts.unreadAiOn(waiting, document.kind, blocks.length > 0)}</Banner>}
      {warnings.length > 0 && <Banner tone="info">{warnings.join(" ")}</Banner>}
      {hasUnreadDocxObjects(document) && (
        <Banner tone="info">{sourceTexts.docxObjectsNote(document.objectsUnread)}</Banner>
      )}
      {overview?.trim() && (
        <Card
          className="lx-viewer__overview"
          title="Tóm tắt tài liệu"
          headingLevel={3}
          collapsible
          defaultOpen={false}
          summary={overview}
        >
          {overview}
        </Card>
      )}
    </>
  );
}

/** What the checks of the reading found, and how far the scanned pages are. */
function checkLines({ document, report }: DocumentView) {
  if (!report) return [];
  const { kind, pagesPrepared, pagesPrepRefused, pagesPrepFailed } = document;
  const lines = [sourceTexts.g8Line(report.pass)];
  if (report.g10) lines.push(sourceTexts.g10Line(report.g10));
  const waiting = kind === "pdf" || kind === "image" ? unreadScanPages(document) : 0;
  if (waiting === 0) return lines;
  lines.push(sourceTexts.prepLine(Math.min(pagesPrepared, waiting), waiting));
  if (pagesPrepRefused > 0) lines.push(sourceTexts.prepRefusedLine(pagesPrepRefused));
  if (pagesPrepFailed > 0) lines.push(sourceTexts.prepFailedLine(pagesPrepFailed));
  return lines;
}
