/**
 * A report as a sheet to read, with its table of contents beside it.
 * biome-ignore-all lint/suspicious/noArrayIndexKey: sections and paragraphs never move, and two may read the same.
 */
import "./ReportArticle.css";
import { useRef } from "react";
import type { ResearchReportBody } from "#core/assistant/research.ts";
import { textMathView } from "../../artifact/math.tsx";
import { MarkdownView } from "../../assistant/markdown/MarkdownView.tsx";

export function ReportArticle({ body: { muc, nguon } }: { body: ResearchReportBody }) {
  const article = useRef<HTMLElement>(null);
  const scrollTo = (at: number) => article.current!.children[at]!.scrollIntoView({ block: "start" });
  return (
    <div className="lx-report">
      <nav className="lx-report__contents" aria-label="Mục lục">
        <p aria-hidden="true">Mục lục</p>
        {muc.map(({ tieuDe }, at) => (
          <button key={at} type="button" onClick={() => scrollTo(at)}>
            {textMathView({ text: tieuDe })}
          </button>
        ))}
      </nav>
      <article ref={article} className="lx-report__sheet">
        {muc.map(({ tieuDe, doan }, at) => (
          <section key={at}>
            <h2>{textMathView({ text: tieuDe })}</h2>
            {doan.map((text, place) => (
              <MarkdownView key={place} text={text} />
            ))}
          </section>
        ))}
        {nguon.length > 0 && (
          <section className="lx-report__sources" aria-label="Nguồn">
            <h2>Nguồn</h2>
            <ol>
              {nguon.map(({ ma, ten, trich }) => (
                <li key={ma}>
                  <strong>{ten}</strong>
                  {trich && textMathView({ text: `: "${trich}"` })}
                </li>
              ))}
            </ol>
          </section>
        )}
      </article>
    </div>
  );
}
