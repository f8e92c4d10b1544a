import "./WishRewriteBox.css";
import { Banner } from "../kit/Banner.tsx";
import { Button } from "../kit/Button.tsx";
import { teachTexts } from "../texts/teach-texts.ts";
import type { WishRewrite } from "./use-wish-rewrite.ts";

/** Stands under the field whose text it rewrites. */
export const WishRewriteBox = ({ rewrite, disabled = false }: { rewrite: WishRewrite; disabled?: boolean }) => (
  <div className="lx-rewrite">
    <Button
      variant="secondary"
      size="sm"
      leftIcon="sparkle"
      busy={rewrite.busy}
      disabled={disabled || !rewrite.ready}
      onClick={rewrite.run}
    >
      {teachTexts.customRewrite}
    </Button>
    {rewrite.canUndo && (
      <Button variant="ghost" size="sm" disabled={disabled} onClick={rewrite.undo}>
        {teachTexts.customUndo}
      </Button>
    )}
    <p role="status">{rewrite.busy ? teachTexts.rewriteBusy : rewrite.notice}</p>
    {rewrite.failure && <Banner tone="error">{rewrite.failure}</Banner>}
  </div>
);
