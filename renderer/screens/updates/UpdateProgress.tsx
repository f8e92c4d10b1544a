import { Progress } from "../../kit/Progress.tsx";
import { updateTexts } from "../../texts/update-texts.ts";

export const UpdateProgress = ({ percent }: { percent: number | null }) => (
  <div
    role="progressbar"
    aria-label={updateTexts.progress}
    aria-valuemin={0}
    aria-valuemax={100}
    aria-valuenow={Math.floor(percent ?? 0)}
  >
    <Progress ratio={String(percent ?? 0)} level="ok" />
  </div>
);
