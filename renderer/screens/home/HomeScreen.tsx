import "./HomeScreen.css";
import { useState } from "react";
import type { ProjectRow } from "#core/app/project.ts";
import { homeScreenContext } from "../../assistant/screen-contexts.ts";
import { useAssistant, useAssistantActions, usePublishScreenContext } from "../../assistant/store.ts";
import { Button } from "../../kit/Button.tsx";
import { Pill } from "../../kit/Pill.tsx";
import { dateLabel } from "../../shell/dates.ts";
import { focusIfIdle } from "../../shell/focus.ts";
import { profileOf } from "../../shell/formats.ts";
import { navigate } from "../../shell/navigation.ts";
import { projectRoute } from "../../shell/routes.ts";
import { useSession } from "../../shell/session.ts";
import { useCommandQuery } from "../../shell/use-command-query.ts";
import { levelLabels } from "../../texts/labels.ts";
import { onboardingTexts } from "../../texts/onboarding-texts.ts";
import { NoProjects } from "../projects/NoProjects.tsx";
import { ProjectCover } from "../projects/ProjectCover.tsx";
import { greetingName, recentProjectsOnHome, timeOfDay, timeOfDayWords } from "./greeting.ts";

/** Where the teacher starts: a greeting, and the projects opened last. */
export function HomeScreen() {
  const { name, honorific } = profileOf(useSession());
  const [partOfDay] = useState(() => timeOfDayWords[timeOfDay(new Date())]);
  const actions = useAssistantActions();
  const { data } = useCommandQuery("listRecentProjects", { limit: recentProjectsOnHome }, { domains: ["projects"] });
  const recent = data?.rows ?? [];
  // Projects that are archived, or were never opened, are not among the recent ones.
  const noneRecent = data?.rows.length === 0;
  const { data: store } = useCommandQuery("getStoreSummary", {}, { domains: ["projects"], skip: !noneRecent });
  const noneAtAll = noneRecent && store?.projects === 0;
  const onlyOthers = noneRecent && store !== undefined && !noneAtAll;
  const usage = useAssistant((assistant) => assistant.usage);
  const { data: curriculum } = useCommandQuery("listExamSubjects", {}, { domains: [] });
  usePublishScreenContext(homeScreenContext({ recent, usage, curriculum, now: new Date() }));

  const createProject = (
    <Button leftIcon="plus" onClick={() => actions?.createProject({ level: "k12", name: "" })}>
      Tạo dự án
    </Button>
  );
  return (
    <div className="lx-page lx-home">
      <header className="lx-home__head">
        <h1 ref={focusIfIdle} tabIndex={-1}>
          Chào buổi {partOfDay}, {greetingName(name, honorific).text}
        </h1>
        {(recent.length > 0 || onlyOthers) && createProject}
      </header>
      {!onlyOthers && (
        <section className="lx-home__recent" aria-labelledby="lx-home-recent">
          <header className="lx-home__head">
            <h2 id="lx-home-recent">Tiếp tục</h2>
            <Button variant="ghost" size="sm" onClick={() => navigate({ screen: "projects", params: {} })}>
              Xem tất cả
            </Button>
          </header>
          {noneAtAll && <NoProjects action={createProject} />}
          <ul className="lx-home__cards">
            {recent.map((project) => (
              <RecentProject key={project.id} project={project} />
            ))}
          </ul>
        </section>
      )}
    </div>
  );
}

const RecentProject = ({ project }: { project: ProjectRow }) => (
  <li>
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
);
