/** Where the teacher starts. It turns into a chat over the whole page as soon as something is asked here. */
import "./HomeScreen.css";
import { useState } from "react";
import type { ProjectRow } from "#core/app/project.ts";
import type { AssistantMode } from "#core/assistant/mode.ts";
import { LEVELS, type Level } from "#core/base/vocabularies.ts";
import { AssistantComposer } from "../../assistant/composer/AssistantComposer.tsx";
import { useHistoryView } from "../../assistant/conversation/history-view.tsx";
import { homeScreenContext } from "../../assistant/screen-contexts.ts";
import { useAssistant, useAssistantActions, usePublishScreenContext } from "../../assistant/store.ts";
import { documentKindTiles } from "../../kit/DocumentBar.tsx";
import { Hud } from "../../kit/Hud.tsx";
import { Select } from "../../kit/Select.tsx";
import { useOnboarding } from "../../shell/onboarding.ts";
import { useSession } from "../../shell/session.ts";
import { useCommandQuery } from "../../shell/use-command-query.ts";
import { profileOf } from "../../texts/formats.ts";
import { levelLabels } from "../../texts/labels.ts";
import { onboardingTexts } from "../../texts/onboarding-texts.ts";
import { QuickStart } from "../onboarding/QuickStart.tsx";
import { Greeting } from "./greeting.ts";
import { HomeChat, usePrepareChat } from "./lazy-chat.ts";
import { type NewWork, NewWorkButtons, NewWorkDialog, StartButton } from "./new-work.tsx";
import { RecentProjects } from "./RecentProjects.tsx";

const recentProjectsOnHome = 3;
const COMPOSER_ANCHOR = "home-composer";

const levelOptions = [
  { value: "", label: "Mọi cấp" },
  ...LEVELS.map((value) => ({ value, label: levelLabels[value] })),
];

export function HomeScreen() {
  const { name, honorific } = profileOf(useSession());
  const [greeting] = useState(() => Greeting(name, honorific, new Date(), Math.random));
  const [level, setLevel] = useState<Level>();
  const recent = useCommandQuery("listRecentProjects", { limit: recentProjectsOnHome }, { domains: ["projects"] }).data
    ?.rows;
  const { data: curriculum } = useCommandQuery("listExamSubjects", {}, { domains: [] });
  const usage = useAssistant((store) => store.usage);
  usePublishScreenContext(homeScreenContext({ level, recent: recent ?? [], usage, curriculum, now: new Date() }));

  const isChat = useAssistant(({ detail, pending, live }) =>
    Boolean(detail?.messages.length || pending !== null || live),
  );
  const actions = useAssistantActions();
  const { tour } = useOnboarding();
  // The tour points at things that only the page has.
  if (isChat && actions && !tour)
    return <HomeChat lead={<h1 tabIndex={-1}>Trợ lý Lessora</h1>} composerTour={COMPOSER_ANCHOR} />;
  return <HomePage greeting={greeting} recent={recent} level={level} onLevel={setLevel} />;
}

function HomePage({
  greeting,
  recent,
  level,
  onLevel,
}: {
  greeting: string;
  recent: ProjectRow[] | undefined;
  level: Level | undefined;
  onLevel: (level: Level | undefined) => void;
}) {
  const actions = useAssistantActions();
  const pickKieu = useAssistant((store) => store.pickKieu);
  const requestFocus = useAssistant((store) => store.requestFocus);
  const teachesAtSchool = useOnboarding().profiles.includes("k12");
  usePrepareChat();
  const history = useHistoryView();
  const [work, setWork] = useState<NewWork | null>(null);

  const createProject = () => actions?.createProject({ level: "k12", name: "" });
  function askIn(mode: AssistantMode) {
    pickKieu(mode);
    requestFocus();
  }

  const levelChoice = (
    <div className="lx-home__levels">
      <Select
        label={<span className="ui-unseen">Cấp học</span>}
        options={levelOptions}
        value={level ?? ""}
        onChange={({ target }) => onLevel(LEVELS.find((known) => known === target.value))}
      />
    </div>
  );
  return (
    <div className="lx-home">
      <div className="lx-home__corner">{history.button}</div>
      <div className="lx-home__column">
        <header className="lx-home__greeting">
          <Hud size="lg" />
          <h1 tabIndex={-1}>{greeting}</h1>
        </header>
        <section aria-label="Trò chuyện với Trợ lý Lessora" data-tour={COMPOSER_ANCHOR}>
          <AssistantComposer variant="hero" autoFocus newProjectLevel={level ?? "k12"} rowExtra={levelChoice} />
        </section>
        <fieldset
          className="lx-start"
          aria-label={teachesAtSchool ? levelLabels.k12 : onboardingTexts.otherLevels}
          data-tour="rail-create"
        >
          {!teachesAtSchool && <span aria-hidden="true">{onboardingTexts.otherLevels}</span>}
          <NewWorkButtons onPick={setWork} />
          <StartButton icon="solve" accent="coral" label="Giải bài" onClick={() => askIn("giai_bai")} />
          <StartButton {...documentKindTiles.research} label="Nghiên cứu sâu" onClick={() => askIn("nghien_cuu")} />
        </fieldset>
        <div className="lx-home__below">
          {history.view ?? <RecentProjects projects={recent} onCreate={createProject} />}
          <QuickStart onCreateProject={createProject} onNewExam={() => setWork("exam")} />
        </div>
      </div>
      {work && <NewWorkDialog work={work} projectId={null} onClose={() => setWork(null)} />}
    </div>
  );
}
