import "./AiSourceChoice.css";
import { AI_SOURCES, type AiSource } from "#core/ai/source.ts";
import { classes } from "../../kit/classes.ts";
import { Pill } from "../../kit/Pill.tsx";
import { aiSourceLabels, aiSourceNotes, aiSourceStates } from "./choices.ts";

/** Who answers the AI work. `found` tells which sources this machine has, as far as known; any can be chosen. */
export function AiSourceChoice({
  value,
  found,
  onChange,
}: {
  value: AiSource;
  found: Partial<Record<AiSource, boolean>>;
  onChange: (source: AiSource) => void;
}) {
  return (
    <div role="radiogroup" aria-label="Nguồn AI" className="lx-sources">
      {AI_SOURCES.map((source) => {
        const isMissing = found[source] === false;
        return (
          <label key={source} className={classes("ui-choice", source === value && "ui-choice--on", "lx-source")}>
            <input type="radio" name="ai-source" checked={source === value} onChange={() => onChange(source)} />
            <span className="lx-source__text">
              <span className="lx-source__name">{aiSourceLabels[source]}</span>
              <span className="lx-source__note">{aiSourceNotes[source]}</span>
            </span>
            <Pill tone={isMissing ? "neutral" : "good"}>{aiSourceStates[source][isMissing ? "missing" : "found"]}</Pill>
          </label>
        );
      })}
    </div>
  );
}
