/*
 * Puts a retry button into an error banner, whose tone makes the message an alert that is read
 * aloud as it appears.
 */
import type { ReactNode } from "react";
import { Banner } from "./Banner.tsx";
import { Button } from "./Button.tsx";

export const ErrorState = ({ message, onRetry }: { message: ReactNode; onRetry: () => void }) => (
  <div className="ui-error-state">
    <Banner
      tone="error"
      action={
        <Button variant="secondary" size="sm" onClick={onRetry}>
          Thử lại
        </Button>
      }
    >
      {message}
    </Banner>
  </div>
);
