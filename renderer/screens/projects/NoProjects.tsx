import "./ProjectCover.css";
import "./NoProjects.css";
import { EmptyState } from "../../kit/EmptyState.tsx";
import { appTexts } from "../../texts/app-texts.ts";

/** In place of the first project: blank exercise books. */
export const NoProjects = () => (
  <EmptyState
    picture={
      <div className="lx-blank-books" aria-hidden="true">
        {["lesson", "exam", "deck"].map((style) => (
          <span key={style} className={`lx-cover lx-cover--lg lx-cover--${style}`} />
        ))}
      </div>
    }
    sentence={appTexts.noProjects}
  />
);
