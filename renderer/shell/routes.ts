/**
 * Where the teacher is: one screen and its parameters, kept as text in the window's hash. Back and forward, reloads and
 * stored conversations all go through that text.
 */
import { QUESTION_ID_PATTERN } from "#core/base/subjects.ts";
import { LEVELS } from "#core/base/vocabularies.ts";

type Check = (value: string) => boolean;
const oneOf =
  (...values: readonly string[]): Check =>
  (value) =>
    values.includes(value);
const matching =
  (pattern: RegExp): Check =>
  (value) =>
    pattern.test(value);

/** Narrower than `Uuid`: one artifact has one address. */
const isId = matching(/^[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12}$/);
export const SEARCH_MAX = 200;

/** The parameters that follow the path, in the order in which they are written. One that fails its check is left out. */
const QUERIES = {
  home: {},
  usage: {},
  /** `tab`: one other than the first. */
  settings: { tab: oneOf("account", "ai", "usage") },
  projects: {
    level: oneOf(...LEVELS),
    status: oneOf("active", "archived"),
    q: (text: string) => text !== "" && text.length <= SEARCH_MAX,
  },
  /** `chat`: the project's chat fills the screen. */
  project: { chat: oneOf("1") },
  /** `v`: a version other than the newest. `q`: the question shown. */
  exam: { step: oneOf("setup", "questions", "export"), v: isId, q: matching(QUESTION_ID_PATTERN) },
  lesson: { step: oneOf("setup", "plan", "export"), v: isId },
  /** `s`: the slide shown. `chieu`: the deck is presented on the full screen. */
  deck: {
    step: oneOf("setup", "slides", "export"),
    v: isId,
    s: matching(/^(?:[1-9]|[1-5]\d|60)$/),
    chieu: oneOf("1"),
  },
  research: {},
} satisfies Record<string, Record<string, Check>>;

export type ScreenName = keyof typeof QUERIES;

/** `id` is the project's, wherever a screen has one. */
export type RouteParams = Partial<
  Record<
    | ("id" | "examId" | "lessonId" | "deckId" | "researchId")
    | ("level" | "status" | "q" | "chat" | "step" | "v" | "s" | "chieu" | "tab"),
    string
  >
>;
export type Route = { screen: ScreenName; params: RouteParams };

/** What a project's own screens are called in the path, and the parameter that names what they show. */
const PROJECT_SCREENS = [
  { screen: "exam", segment: "exams", idParam: "examId" },
  { screen: "lesson", segment: "lessons", idParam: "lessonId" },
  { screen: "deck", segment: "decks", idParam: "deckId" },
  { screen: "research", segment: "research", idParam: "researchId" },
] as const;
type ArtifactScreen = "exam" | "lesson" | "deck";

const findProjectScreen = (screen: ScreenName) => PROJECT_SCREENS.find((entry) => entry.screen === screen);

/** Keeps the valid ones of a screen's query parameters, in the order of the table. */
function checkedQuery(screen: ScreenName, read: (name: string) => string | null | undefined) {
  const valid = Object.entries<Check>(QUERIES[screen]).flatMap(([name, isValid]) => {
    const value = read(name);
    return typeof value === "string" && isValid(value) ? [[name, value]] : [];
  });
  return Object.fromEntries(valid) as RouteParams;
}

/** Whatever is no address of a screen leads home. */
export function parseRoute(hash: string): Route {
  const text = hash.replace(/^#/, "");
  const path = text.split("?", 1)[0]!;
  const query = new URLSearchParams(text.slice(path.length));
  const at = (screen: ScreenName, ids: RouteParams = {}): Route => ({
    screen,
    params: { ...ids, ...checkedQuery(screen, (name) => query.get(name)) },
  });

  if (path === "/usage" || path === "/settings" || path === "/projects") return at(path.slice(1) as ScreenName);
  const [start, projects, id = "", segment, artifactId = "", ...more] = path.split("/");
  if (start === "" && projects === "projects" && isId(id) && more.length === 0) {
    if (segment === undefined) return at("project", { id });
    const entry = PROJECT_SCREENS.find((known) => known.segment === segment);
    if (entry && isId(artifactId)) return at(entry.screen, { id, [entry.idParam]: artifactId });
  }
  return { screen: "home", params: {} };
}

/** Writes only what `parseRoute` reads back. */
export function formatRoute({ screen, params }: Route) {
  const entry = findProjectScreen(screen);
  const path = entry
    ? `projects/${params.id ?? ""}/${entry.segment}/${params[entry.idParam] ?? ""}`
    : screen === "project"
      ? `projects/${params.id ?? ""}`
      : screen;
  const query = new URLSearchParams(checkedQuery(screen, (name) => params[name as keyof RouteParams])).toString();
  return query ? `#/${path}?${query}` : `#/${path}`;
}

export const artifactRoute = (
  screen: ArtifactScreen,
  projectId: string,
  artifactId: string,
  extra: RouteParams = {},
): Route => ({ screen, params: { id: projectId, [findProjectScreen(screen)!.idParam]: artifactId, ...extra } });

export const projectRoute = (projectId: string, { chat = false } = {}): Route => ({
  screen: "project",
  params: chat ? { id: projectId, chat: "1" } : { id: projectId },
});

/** The address to keep with a conversation of the project, if the teacher is on one of the project's screens. */
export function conversationRouteFor(hash: string, projectId: string) {
  const { screen, params } = parseRoute(hash);
  if (params.id !== projectId) return null;
  return formatRoute({ screen, params: { ...params, chat: undefined, chieu: undefined } });
}

/** Where a conversation of the project is opened again: where it was held, else in the project's chat. */
export function openRouteForConversation(stored: string | null, projectId: string): Route {
  const kept = stored === null ? null : conversationRouteFor(stored, projectId);
  const route = kept === null ? null : parseRoute(kept);
  return !route || route.screen === "project" ? projectRoute(projectId, { chat: true }) : route;
}

/** Shown beside the assistant panel, without the rail. */
export const dockedScreens: ReadonlySet<ScreenName> = new Set(["exam", "lesson", "deck", "research"]);
/** These have a composer of their own. */
export const composerScreens: ReadonlySet<ScreenName> = new Set(["home", "project"]);

/** Two routes with the same key show the same thing: the screen stays, with all that it holds. */
export function screenKey({ screen, params }: Route) {
  if (screen === "project") return `project:${params.id ?? ""}`;
  const entry = findProjectScreen(screen);
  return entry ? `${screen}:${params[entry.idParam] ?? ""}` : screen;
}
