/** The passages that go with the next question, by document. The teacher may take any of them off. */
import "./ContextChips.css";
import { useId, useLayoutEffect, useRef, useState } from "react";
import type { Passage, RetrievalResult } from "#core/documents/retrieval.ts";
import { IconButton } from "../../kit/IconButton.tsx";
import { Icon } from "../../kit/icons.tsx";
import { contextSizeKb, passagePathLabel } from "../../screens/documents/passages.ts";
import { appTexts } from "../../texts/app-texts.ts";
import { documentsInUse, keptPassages, passageKey } from "../state/passages.ts";
import { useAssistant } from "../store.ts";
import { OfferText } from "./OfferText.tsx";

function chipDocuments(output: RetrievalResult, removed: ReadonlySet<string>) {
  const kept = keptPassages(output, removed);
  return output.header.flatMap((header) => {
    const passages = kept.filter(({ documentId }) => documentId === header.documentId);
    const kilobytes = contextSizeKb({ ...output, header: [header], passages });
    return passages.length > 0 ? [{ id: header.documentId, name: header.name, passages, kilobytes }] : [];
  });
}
type ChipDocument = ReturnType<typeof chipDocuments>[number];

const neighbour = <Item,>(list: Item[], item: Item) => list[list.indexOf(item) + 1] ?? list[list.indexOf(item) - 1];
const passageName = ({ label, path }: Passage) => label || path;

export function ContextChips() {
  const listId = useId();
  const inUse = useAssistant(documentsInUse);
  const removed = useAssistant((store) => store.removedPassages);
  const removePassages = useAssistant((store) => store.removePassages);
  const requestFocus = useAssistant((store) => store.requestFocus);
  const [openId, setOpenId] = useState<string | null>(null);
  /** `next` is the `data-chip` of the button that takes over the focus. */
  const [removal, setRemoval] = useState<{ name: string; next: string | undefined }>();

  const group = useRef<HTMLFieldSetElement>(null);
  useLayoutEffect(() => {
    if (!removal) return;
    const next = group.current?.querySelector<HTMLElement>(`[data-chip="${removal.next}"]`);
    if (next) next.focus();
    else requestFocus();
  }, [removal, requestFocus]);

  const documents = inUse ? chipDocuments(inUse.output, removed) : [];
  const open = documents.find(({ id }) => id === openId);
  if (openId !== null && !inUse) setOpenId(null);

  function removeDocument(document: ChipDocument) {
    removePassages([document.id]);
    setRemoval({ name: document.name, next: neighbour(documents, document)?.id });
  }

  function removePassage(document: ChipDocument, passage: Passage) {
    removePassages([document.passages.length > 1 ? passageKey(passage) : document.id]);
    const next = neighbour(document.passages, passage)?.chunkId ?? neighbour(documents, document)?.id;
    setRemoval({ name: passageName(passage), next });
  }

  return (
    <>
      {documents.length > 0 && (
        <fieldset ref={group} className="lx-as-chips" aria-label={appTexts.documentsGroup}>
          <ul className="lx-as-chips__documents">
            {documents.map((document) => {
              const text = appTexts.documentChip(document.name, document.passages.length, document.kilobytes);
              return (
                <li key={document.id}>
                  <button
                    type="button"
                    data-chip={document.id}
                    title={text}
                    aria-expanded={document === open}
                    aria-controls={document === open ? listId : undefined}
                    onClick={() => setOpenId(document === open ? null : document.id)}
                  >
                    <Icon name="note" size={14} />
                    <span className="ui-cut">{document.name}</span>
                    {text.slice(document.name.length)}
                  </button>
                  <IconButton
                    icon="close"
                    label={appTexts.removeDocument(document.name)}
                    onClick={() => removeDocument(document)}
                  />
                </li>
              );
            })}
          </ul>
          {open && (
            <ul id={listId} className="lx-as-chips__passages" aria-label={appTexts.passagesOf(open.name)}>
              {open.passages.map((passage) => (
                <li key={passage.chunkId}>
                  <span>
                    <OfferText text={passagePathLabel(passage)} />
                  </span>
                  <IconButton
                    icon="close"
                    data-chip={passage.chunkId}
                    label={appTexts.removePassage(passageName(passage))}
                    onClick={() => removePassage(open, passage)}
                  />
                </li>
              ))}
            </ul>
          )}
        </fieldset>
      )}
      <p className="ui-unseen" role="status">
        {removal && appTexts.removedNote(removal.name)}
      </p>
    </>
  );
}
