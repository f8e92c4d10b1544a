/*
 * Lists a project's source documents and holds the ways to work on them: import, genre, another
 * reading, a viewer and a trial search. One `listDocuments` query feeds both the table and the
 * trial. The three commands that alter something go through `change` under a key, which is the
 * document's id or a fixed word for the import, and `isBusy` asks by the same key, so a busy row
 * does not hold up the others. Their outcome appears in one notice above the table.
 */
import "./SourcesCard.css";
import { useState } from "react";
import type { ProjectRow } from "#core/app/project.ts";
import type { DocumentRow } from "#core/documents/view.ts";
import { GENRES, type Genre } from "#core/documents/vocabulary.ts";
import { useAssistant } from "../../assistant/store.ts";
import { Banner } from "../../kit/Banner.tsx";
import { Button } from "../../kit/Button.tsx";
import { Card } from "../../kit/Card.tsx";
import { EmptyState } from "../../kit/EmptyState.tsx";
import { ErrorState } from "../../kit/ErrorState.tsx";
import { Loading } from "../../kit/Loading.tsx";
import { Pill } from "../../kit/Pill.tsx";
import { Select } from "../../kit/Select.tsx";
import { Table, TableCell, TableHead, TableRow } from "../../kit/Table.tsx";
import { callCommand } from "../../shell/bridge.ts";
import { useCommandQuery } from "../../shell/use-command-query.ts";
import { dateLabel } from "../../texts/dates.ts";
import { fileKindLabels } from "../../texts/document-labels.ts";
import { errorMessage } from "../../texts/error-messages.ts";
import { sourceTexts } from "../../texts/source-texts.ts";
import { RetrievalTest } from "./RetrievalTest.tsx";
import { documentReadSummary, documentStatusLabel, documentStatusTone, genreOptions } from "./state.ts";
import { useSourceChange } from "./use-source-change.ts";
import { SourceViewer } from "./viewer/SourceViewer.tsx";

/**
 * The import has no document id yet, so it is tracked under this word. It shares the keys with the
 * ids and must not equal one.
 */
const IMPORTING = "import";

/**
 * A project's source documents: adds one, tells how far each is read, opens it, and tries a search in all. When found
 * passages were attached to the assistant, `onAttached` lets a dialog make way for the composer.
 */
export function SourcesCard({ project, onAttached }: { project: ProjectRow; onAttached?: () => void }) {
  const { id: projectId, aiOff } = project;
  const archived = project.status === "archived";
  // `reload` serves twice: it is handed to `useSourceChange`, and it is the retry of the error
  // state.
  const { data, error, reload } = useCommandQuery(
    "listDocuments",
    { projectId },
    { domains: ["documents", "projects"] },
  );
  const { isBusy, notice, setNotice, change } = useSourceChange(reload);
  const addSource = useAssistant((store) => store.addSource);
  // Holds the id alone, and null means that the viewer is closed.
  const [viewed, setViewed] = useState<string | null>(null);
  // Empty while loading as well as when there are no documents, so the view below asks for `data`
  // before it says that there are none.
  const rows = data?.rows ?? [];

  async function importDocument() {
    // A reply that is not ok passes both conditions below, and nothing is added.
    const reply = await change(IMPORTING, callCommand("importDocument", { projectId }));
    // An ok reply may come without an id, and then there is nothing to add. A file that was there
    // already is added too, if its id is given.
    if (reply.ok && reply.data.documentId) addSource(projectId, reply.data.documentId);
    // A duplicate is an ok reply, not an error, so the card has to say it itself, after `change`
    // is done.
    if (reply.ok && reply.data.outcome === "duplicate") setNotice({ tone: "info", text: sourceTexts.duplicate });
  }

  // A plain function, not a component: a component defined in here would be a new type at each
  // render, and React would build the rows afresh.
  const row = (document: DocumentRow) => {
    const { id, name } = document;
    const isReading = document.status === "reading";
    // A reading that was given up keeps the status "reading" and is told by its error. Its button
    // then offers to try again, which an archived project does not allow; its genre stays locked.
    // Without the error the button opens the viewer, once the reading is over, in an archived
    // project too.
    const wasGivenUp = isReading && document.readError !== null;
    const action = wasGivenUp ? "Thử lại" : sourceTexts.view;
    return (
      <TableRow key={id}>
        <TableCell className="lx-source-card__name">{name}</TableCell>
        <TableCell className="lx-source-card__fact">{fileKindLabels[document.kind]}</TableCell>
        <TableCell>
          <GenreSelect
            document={document}
            archived={archived}
            disabled={archived || isReading || isBusy(id)}
            onChange={(genre) => change(id, callCommand("setDocumentGenre", { documentId: id, genre }))}
          />
        </TableCell>
        <TableCell>
          <Pill tone={documentStatusTone(document)}>{documentStatusLabel(document)}</Pill>
        </TableCell>
        <TableCell className="lx-source-card__fact">{documentReadSummary(document)}</TableCell>
        <TableCell className="lx-source-card__fact">{dateLabel(document.createdAt)}</TableCell>
        <TableCell>
          <Button
            variant="ghost"
            size="sm"
            aria-label={`${action} ${name}`}
            disabled={wasGivenUp ? archived : isReading}
            onClick={
              wasGivenUp ? () => change(id, callCommand("readDocumentAgain", { documentId: id })) : () => setViewed(id)
            }
          >
            {action}
          </Button>
        </TableCell>
      </TableRow>
    );
  };

  // The states are not exclusive: if an error stands beside rows fetched earlier, both are shown.
  // The trial search needs at least one document.
  return (
    <Card
      className="lx-source-card"
      title={sourceTexts.cardTitle}
      actions={
        !archived && (
          <Button size="sm" leftIcon="plus" busy={isBusy(IMPORTING)} onClick={importDocument}>
            {sourceTexts.importButton}
          </Button>
        )
      }
    >
      <div aria-live="polite">{notice && <Banner tone={notice.tone}>{notice.text}</Banner>}</div>
      {error && <ErrorState message={errorMessage(error.code, error)} onRetry={reload} />}
      {!data && !error && <Loading />}
      {data && rows.length === 0 && <EmptyState sentence={sourceTexts.noDocuments} />}
      {rows.length > 0 && (
        <>
          <div className="lx-source-card__list">
            <Table
              label="Tài liệu nguồn của dự án"
              columns="minmax(120px, 5fr) 72px 192px 196px minmax(120px, 4fr) 76px 64px"
            >
              <TableHead>
                {"Tệp"}
                {"Loại"}
                {sourceTexts.genre}
                {"Trạng thái"}
                {"Trang"}
                {"Nạp ngày"}
                {""}
              </TableHead>
              {rows.map(row)}
            </Table>
          </div>
          <RetrievalTest projectId={projectId} aiOff={aiOff} documents={rows} onAttached={onAttached} />
        </>
      )}
      {viewed && <SourceViewer documentId={viewed} archived={archived} onClose={() => setViewed(null)} />}
    </Card>
  );
}

/**
 * Until a genre is known, the field is disabled and shows an extra option with an empty value.
 * With a genre that option is gone, so nobody can go back to having none.
 */
function GenreSelect({
  document: { name, genre },
  archived,
  disabled,
  onChange,
}: {
  document: DocumentRow;
  archived: boolean;
  disabled: boolean;
  onChange: (genre: Genre) => void;
}) {
  return (
    <Select
      label={<span className="ui-unseen">{sourceTexts.genreOf(name)}</span>}
      title={archived ? sourceTexts.genreArchived : undefined}
      value={genre ?? ""}
      options={genre ? genreOptions : [{ value: "", label: sourceTexts.genrePending }, ...genreOptions]}
      disabled={disabled || !genre}
      onChange={({ target }) => {
        // The field gives a plain string. Looking it up in `GENRES` turns it into a `Genre` and
        // drops whatever is not in the list.
        const chosen = GENRES.find((known) => known === target.value);
        if (chosen) onChange(chosen);
      }}
    />
  );
}
