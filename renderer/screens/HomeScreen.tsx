/*
 * Draws the start page from two queries. The first fetches the recent projects, which become the
 * cards and also go into the screen context published for the assistant. The second runs only when
 * the first comes back empty, and tells a store without projects from one where none is recent;
 * the invitation to create one appears in the former case alone.
 */
import "./HomeScreen.css";
import { useState } from "react";
import { homeScreenContext } from "../assistant/screen-contexts.ts";
import { useAssistantActions, usePublishScreenContext } from "../assistant/store.ts";
import { Button } from "../kit/Button.tsx";
import { EmptyState } from "../kit/EmptyState.tsx";
import { Pill } from "../kit/Pill.tsx";
import { dateLabel } from "../shell/dates.ts";
import { focusIfIdle } from "../shell/focus.ts";
import { profileOf } from "../shell/formats.ts";
import { navigate } from "../shell/navigation.ts";
import { projectRoute } from "../shell/routes.ts";
import { useSession } from "../shell/session.ts";
import { useCommandQuery } from "../shell/use-command-query.ts";
import { appTexts } from "../texts/app-texts.ts";
import { levelLabels } from "../texts/labels.ts";
import { onboardingTexts } from "../texts/onboarding-texts.ts";
import { greetingName, recentProjectsOnHome, timeOfDay, timeOfDayWords } from "./greeting.ts";
import { ProjectCover } from "./ProjectCover.tsx";

/** Where the teacher starts: a greeting, and the projects opened last. */
export function HomeScreen() {
  const { name, honorific } = profileOf(useSession());
  // Worked out once, when the screen mounts. A redraw at a later hour keeps the greeting, and
  // coming back to the screen makes a new one.
  const [partOfDay] = useState(() => timeOfDayWords[timeOfDay(new Date())]);
  // May be missing, hence the `?.` where a project is created: the button then does nothing.
  const actions = useAssistantActions();
  // `data` is undefined until the answer arrives, and undefined is not 0, so a page that is still
  // loading does not pass for one without recent projects.
  const { data } = useCommandQuery("listRecentProjects", { limit: recentProjectsOnHome }, { domains: ["projects"] });
  // Projects that are archived, or were never opened, are not among the recent ones.
  const noneRecent = data?.rows.length === 0;
  // Skipped as long as there are cards to show. With no recent rows and `projects` at 3, the
  // invitation stays away, and "Xem tất cả" still leads to the full list.
  const { data: store } = useCommandQuery("getStoreSummary", {}, { domains: ["projects"], skip: !noneRecent });
  // Before the answer an empty list is published, and the rows follow with the next render.
  usePublishScreenContext(homeScreenContext({ recent: data?.rows ?? [] }));

  // The heading needs `tabIndex={-1}` to take focus from a script; Tab still passes it by.
  return (
    <div className="lx-page lx-home">
      <h1 ref={focusIfIdle} tabIndex={-1}>
        Chào buổi {partOfDay}, {greetingName(name, honorific).text}
      </h1>
      <section className="lx-home__recent" aria-labelledby="lx-home-recent">
        <header className="lx-home__head">
          <h2 id="lx-home-recent">Tiếp tục</h2>
          <Button variant="ghost" size="sm" onClick={() => navigate({ screen: "projects", params: {} })}>
            Xem tất cả
          </Button>
        </header>
        {noneRecent && store?.projects === 0 && (
          <EmptyState
            sentence={appTexts.noProjects}
            action={
              <Button leftIcon="plus" onClick={() => actions?.createProject({ level: "k12", name: "" })}>
                Tạo dự án
              </Button>
            }
          />
        )}
        <ul className="lx-home__cards">
          {data?.rows.map((project) => (
            <li key={project.id}>
              <button
                type="button"
                className="lx-home__card"
                aria-label={`Mở dự án ${project.name}`}
                onClick={() => navigate(projectRoute(project.id))}
              >
                <ProjectCover project={project} />
                <span className="lx-home__text">
                  <span className="lx-home__level">
                    {levelLabels[project.level]}
                    {project.isSample && <Pill tone="warn">{onboardingTexts.sample}</Pill>}
                  </span>
                  <span className="lx-home__name" title={project.name}>
                    {project.name}
                  </span>
                  <span className="lx-home__edited">Sửa lần cuối {dateLabel(project.updatedAt)}</span>
                </span>
              </button>
            </li>
          ))}
        </ul>
      </section>
    </div>
  );
}
