import "./BundleSiblingLink.css";
import type { SiblingRow } from "#core/teach/view.ts";
import { Banner } from "../kit/Banner.tsx";
import { Pill, type PillTone } from "../kit/Pill.tsx";
import { isActiveJobStatus } from "../screens/jobs/job-status.ts";
import { navigate } from "../shell/navigation.ts";
import { artifactRoute } from "../shell/routes.ts";
import { teachCheckTexts } from "../texts/teach-check-texts.ts";
import { teachKindLabels, teachStatusBadge } from "../texts/teach-labels.ts";
import { teachTexts } from "../texts/teach-texts.ts";

function toneOf({ job, status }: SiblingRow): PillTone {
  if (job && isActiveJobStatus(job)) return "info";
  if (job === "error") return "crit";
  return status === "approved" ? "good" : "warn";
}

/** Leads from a lesson plan to the deck that was made with it, and back. */
export function BundleSiblingLink({ sibling, projectId }: { sibling: SiblingRow | null; projectId: string }) {
  if (!sibling) return null;
  const { label } = teachKindLabels[sibling.kind];
  const badge = teachStatusBadge(sibling);
  const route = artifactRoute(sibling.kind, projectId, sibling.artifactId);
  return (
    <fieldset className="lx-sibling" aria-label="Cùng bộ">
      <span>Cùng bộ: {label}</span>
      <Pill tone={toneOf(sibling)}>{badge.label}</Pill>
      {/* The browser would show a link's address in a bubble. */}
      <button type="button" onClick={() => navigate(route)}>
        Mở
      </button>
    </fieldset>
  );
}

/** Too long for the bar, it stands with the artifact's own job. */
export const SiblingFailure = ({ sibling }: { sibling: SiblingRow | null }) =>
  sibling &&
  teachStatusBadge(sibling).failed && (
    <Banner tone="warning">
      {teachCheckTexts.partFailed(teachKindLabels[sibling.kind].label.toLowerCase(), teachTexts.siblingReason)}
    </Banner>
  );
