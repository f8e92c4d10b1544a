import "./ProjectCover.css";
import "./NoProjects.css";
import type { ReactNode } from "react";
import { EmptyState } from "../../kit/EmptyState.tsx";
import { appTexts } from "../../texts/app-texts.ts";

/** What a teacher sees first of all: blank exercise books, and the way to the first project. */
export const NoProjects = ({ action }: { action?: ReactNode }) => (
  <EmptyState
    picture={
      <div className="lx-blank-books" aria-hidden="true">
        {["lesson", "exam", "deck"].map((style) => (
          <span key={style} className={`lx-cover lx-cover--lg lx-cover--${style}`} />
        ))}
      </div>
    }
    sentence={appTexts.noProjects}
    action={action}
  />
);
