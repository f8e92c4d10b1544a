/** Draws markdown. Nothing in it becomes HTML, no picture is loaded and no address can be opened. */
import "./MarkdownView.css";
import type { Token, Tokens } from "marked";
import { memo, type ReactNode, useMemo, useState } from "react";
import { stripCitationMarkers } from "#core/documents/citation-markers.ts";
import { citationPage } from "#core/documents/citation-page.ts";
import { mathSpanView } from "../../artifact/math.tsx";
import { classes } from "../../kit/classes.ts";
import { inPlace } from "../../kit/in-place.tsx";
import { appTexts } from "../../texts/app-texts.ts";
import { type AnswerToken, GrowingLexer, lexAnswerMarkdown } from "./lexer.ts";

/** Opens the cited block of a source. Without it, citations are not shown. */
type OnCite = ((blockId: string) => void) | null;
type Shown = { text: string; onCite?: OnCite /** The text is still being written. */; growing?: boolean };

export const MarkdownView = memo(({ text, onCite = null, growing = false }: Shown) => {
  const [lexGrowing] = useState(GrowingLexer);
  const lex = growing ? lexGrowing : lexAnswerMarkdown;
  const tokens = useMemo(() => lex(text), [lex, text]);
  return (
    <div className="lx-md">
      {inPlace(tokens, (token) => (
        <Block token={token} onCite={onCite} />
      ))}
    </div>
  );
});

/** Never shows a raw citation marker, not even half of one. */
export const AnswerTextView = memo(({ text, onCite, growing }: Shown) => (
  <MarkdownView text={onCite ? text : stripCitationMarkers(text)} onCite={onCite} growing={growing} />
));

const Block = memo(({ token, onCite }: { token: AnswerToken; onCite: OnCite }) => blockView(token, onCite));

const mathFenceLanguages = ["math", "latex", "tex", "katex"];
const alignClass = (align: string | null) => (align === "center" || align === "right" ? `lx-md-${align}` : undefined);
const checkbox = ({ checked }: Tokens.Checkbox) => (checked ? "☑ " : "☐ ");
const displayMath = (tex: string) => <div className="lx-md-math">{mathSpanView({ tex, display: true })}</div>;

const renderMarkdownTokens = (tokens: Token[], onCite: OnCite) =>
  inPlace(tokens as AnswerToken[], (token) => blockView(token, onCite));

function blockView(token: AnswerToken, onCite: OnCite): ReactNode {
  switch (token.type) {
    case "math":
      return displayMath(token.tex);
    case "space":
    case "def":
      return null;
    case "paragraph":
      return <p className="lx-md-p">{renderInlineTokens(token.tokens, onCite)}</p>;
    case "text":
      return token.tokens ? renderInlineTokens(token.tokens, onCite) : token.text;
    case "heading": {
      const depth = Math.min(token.depth, 3);
      return (
        // biome-ignore lint/a11y/useSemanticElements: the page's own rules for headings are not meant for these
        <p role="heading" aria-level={depth + 2} className={`lx-md-h lx-md-h${depth}`}>
          {renderInlineTokens(token.tokens, onCite)}
        </p>
      );
    }
    case "list":
      return listView(token, onCite);
    case "checkbox":
      return checkbox(token);
    case "table":
      return tableView(token, onCite);
    case "code":
      if (mathFenceLanguages.includes(token.lang?.trim().toLowerCase() ?? "")) return displayMath(token.text);
      return <pre className="lx-md-pre">{token.text}</pre>;
    case "blockquote":
      return <blockquote className="lx-md-quote">{renderMarkdownTokens(token.tokens, onCite)}</blockquote>;
    case "hr":
      return <hr className="lx-md-hr" />;
    default:
      return <p className="lx-md-p">{token.raw}</p>;
  }
}

function listView({ ordered, start, items }: Tokens.List, onCite: OnCite) {
  const List = ordered ? "ol" : "ul";
  return (
    <List className="lx-md-list" start={start === "" || start === 1 ? undefined : start}>
      {inPlace(items, (item) => (
        <li className={item.task ? "lx-md-task" : undefined}>{renderMarkdownTokens(item.tokens, onCite)}</li>
      ))}
    </List>
  );
}

/** A longer cell is taken for a sentence, and gets a column that it can be read in. A shorter one stays on one line. */
const SENTENCE_LENGTH = 24;

function tableView({ header, rows }: Tokens.Table, onCite: OnCite) {
  const row = (cells: Tokens.TableCell[], Cell: "th" | "td") => (
    <tr>
      {inPlace(cells, ({ align, text, tokens }) => (
        <Cell className={classes(alignClass(align), text.length > SENTENCE_LENGTH && "lx-md-sentence")}>
          {renderInlineTokens(tokens, onCite)}
        </Cell>
      ))}
    </tr>
  );
  return (
    <div className="lx-md-table-wrap">
      <table className="lx-md-table">
        <thead>{row(header, "th")}</thead>
        <tbody>{inPlace(rows, (cells) => row(cells, "td"))}</tbody>
      </table>
    </div>
  );
}

const renderInlineTokens = (tokens: Token[], onCite: OnCite): ReactNode =>
  inPlace(tokens as AnswerToken[], (token, index) =>
    // A citation stands close to its sentence.
    token.type === "text" && !token.tokens && tokens[index + 1]?.type === "cite"
      ? token.text.replace(/[ \t]+$/, "")
      : inlineView(token, onCite),
  );

function inlineView(token: AnswerToken, onCite: OnCite): ReactNode {
  switch (token.type) {
    case "math":
      return mathSpanView(token);
    case "cite":
      return (
        onCite && (
          <span className="lx-as-cite-place">
            <button
              type="button"
              className="lx-as-cite"
              aria-label={appTexts.openSource(citationPage(token.blockId))}
              onClick={() => onCite(token.blockId)}
            >
              {appTexts.sourceChip}
            </button>
          </span>
        )
      );
    case "text":
      return token.tokens ? renderInlineTokens(token.tokens, onCite) : token.text;
    case "escape":
      return token.text;
    case "strong":
    case "em":
    case "del":
      return <token.type>{renderInlineTokens(token.tokens, onCite)}</token.type>;
    case "codespan":
      return <code className="lx-md-code">{token.text}</code>;
    case "br":
      return <br />;
    case "html":
      return /^<br\s*\/?>$/i.test(token.raw) ? <br /> : token.raw;
    case "link":
      return (
        <span className="lx-md-link" title={token.href}>
          {renderInlineTokens(token.tokens, onCite)}
        </span>
      );
    case "image":
      return <span className="lx-md-image">{token.text}</span>;
    case "checkbox":
      return checkbox(token);
    default:
      return token.raw;
  }
}
