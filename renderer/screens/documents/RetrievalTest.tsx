/*
 * Lets a question be tried on a project's documents. The form keeps what is typed and hands it to
 * `useRetrievalTest` on submit; the result that comes back is spread over `Findings`. That result
 * has two sides: `ranked` becomes the list of hits, while `send` is what the size line measures
 * and what the button attaches to the assistant. The two can differ in length, so a listed hit is
 * not thereby one that is sent.
 */
import "./RetrievalTest.css";
import { useId, useState } from "react";
import { PATH_SEPARATOR } from "#core/documents/chunk.ts";
import type { Passage } from "#core/documents/retrieval.ts";
import type { DocumentRow } from "#core/documents/view.ts";
import { useAssistant } from "../../assistant/store.ts";
import { Banner } from "../../kit/Banner.tsx";
import { Button } from "../../kit/Button.tsx";
import { EmptyState } from "../../kit/EmptyState.tsx";
import { Infotip } from "../../kit/Infotip.tsx";
import { Input } from "../../kit/Input.tsx";
import { matchReasonLabels, passageKindLabels } from "../../texts/document-labels.ts";
import { sourceTexts } from "../../texts/source-texts.ts";
import { NotForAiMark } from "./NotForAi.tsx";
import { bestFirst, contextSizeKb, passagePathLabel, sourceExcerpt } from "./passages.ts";
import { isReadWithTex, SourceText } from "./SourceText.tsx";
import { type TrialResult, useRetrievalTest } from "./use-retrieval-test.ts";

interface TrialProps {
  projectId: string;
  aiOff: boolean;
  documents: readonly DocumentRow[];
  /**
   * Called after the passages were handed over; a place that has nothing to close leaves it out.
   */
  onAttached?: () => void;
}

/** Shows what a question finds in the project's documents, and how much of that the assistant would get. */
export function RetrievalTest({ projectId, ...attaching }: TrialProps) {
  // What stands in the field now. The result carries a `query` of its own, so typing on does not
  // alter what gets attached.
  const [question, setQuestion] = useState("");
  const { busy, error, result, submit } = useRetrievalTest(projectId);
  const titleId = useId();
  return (
    <section className="lx-trial" aria-labelledby={titleId}>
      <div className="lx-trial__title">
        <h3 id={titleId}>{sourceTexts.trySearch}</h3>
        <Infotip text={sourceTexts.tryNote} />
      </div>
      <form
        className="lx-trial__form"
        onSubmit={(event) => {
          // Otherwise the browser would submit the form itself and load the page anew.
          event.preventDefault();
          submit(question);
        }}
      >
        <Input
          label={<span className="ui-unseen">{sourceTexts.tryLabel}</span>}
          placeholder={sourceTexts.tryPlaceholder}
          value={question}
          onChange={({ target }) => setQuestion(target.value)}
        />
        <Button type="submit" variant="secondary" leftIcon="search" busy={busy}>
          {sourceTexts.tryButton}
        </Button>
      </form>
      <div aria-live="polite">{error && <Banner tone="error">{error}</Banner>}</div>
      {result && <Findings {...result} {...attaching} />}
    </section>
  );
}

function Findings({ ranked, send, query, aiOff, documents, onAttached }: TrialResult & Omit<TrialProps, "projectId">) {
  const attachDocuments = useAssistant((store) => store.attachDocuments);
  const requestFocus = useAssistant((store) => store.requestFocus);
  // A passage knows its document by id alone. The name comes from the header of the result, the
  // kind from the card's list. If a document is missing from that list, its kind is undefined and
  // its dollar signs stay plain text.
  const names = new Map(ranked.header.map(({ documentId, name }) => [documentId, name]));
  const kinds = new Map(documents.map(({ id, kind }) => [id, kind]));
  function attach() {
    // Takes `send`, not the longer list on show, together with the question that was really
    // searched.
    attachDocuments(send, query);
    onAttached?.();
    // Asked for last, when `onAttached` has had the chance to close a dialog around this card.
    requestFocus();
  }
  // With the AI off, or with nothing to send, only the button is disabled: the hits are listed all
  // the same.
  return (
    <>
      <div className="lx-trial__send">
        <p role="status">{sourceTexts.willSend(send.passages.length, contextSizeKb(send))}</p>

        <Button
          variant="secondary"
          size="sm"
          leftIcon="assistant"
          disabled={aiOff || send.passages.length === 0}
          onClick={attach}
        >
          {sourceTexts.attachToAssistant}
        </Button>
      </div>
      {ranked.passages.length === 0 ? (
        <EmptyState sentence={sourceTexts.tryEmpty} />
      ) : (
        <ol className="lx-trial__hits">
          {bestFirst(ranked.passages).map((passage) => (
            <Hit
              key={passage.chunkId}
              passage={passage}
              documentName={names.get(passage.documentId)}
              hasFormulas={isReadWithTex(kinds.get(passage.documentId))}
            />
          ))}
        </ol>
      )}
    </>
  );
}

function Hit({
  passage,
  documentName,
  hasFormulas,
}: {
  passage: Passage;
  /**
   * Without a name the path starts at the passage's own label; `filter(Boolean)` keeps a lone
   * separator from standing before it.
   */
  documentName?: string;
  hasFormulas: boolean;
}) {
  const { why, score, unit, pages, excluded } = passage;
  const facts = [matchReasonLabels[why], sourceTexts.score(score), passageKindLabels[unit]];
  // Relies on the pages being in ascending order: 3, 4, 5 gives the span from 3 to 5, and a single
  // page is passed as both ends. Without pages the fact is left out, as `pages[0]` would be
  // undefined.
  if (pages.length > 0) facts.push(sourceTexts.pageSpan(pages[0]!, pages.at(-1)!));
  return (
    <li>
      <p className="lx-trial__path">{[documentName, passagePathLabel(passage)].filter(Boolean).join(PATH_SEPARATOR)}</p>
      <p className="lx-trial__facts">
        {facts.join(" · ")}
        {excluded && <NotForAiMark />}
      </p>
      <p className="lx-trial__excerpt">
        <SourceText text={sourceExcerpt(passage, hasFormulas)} hasFormulas={hasFormulas} />
      </p>
    </li>
  );
}
