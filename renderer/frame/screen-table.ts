/** Home and the projects list come with the start; every other screen is read when it is first opened. */
import type { ComponentType } from "react";
import { HomeScreen } from "../screens/home/HomeScreen.tsx";
import { ProjectsScreen } from "../screens/projects/ProjectsScreen.tsx";
import { lazyScreen } from "../shell/lazy-screen.tsx";
import type { Route, ScreenName } from "../shell/routes.ts";

/**
 * The `Record` type makes a screen name without an entry a type error. Each lazy entry picks its
 * named component out of the imported module, as `lazyScreen` is given the component itself. Keep
 * those imports inside the functions: a static import at the top would load that screen with the
 * start, as it does for the home and projects screens.
 */
export const screenTable: Record<ScreenName, ComponentType<{ route: Route }>> = {
  home: HomeScreen,
  projects: ProjectsScreen,
  project: lazyScreen(async () => (await import("../screens/workspace/ProjectScreen.tsx")).ProjectScreen),
  usage: lazyScreen(async () => (await import("../screens/usage/UsageScreen.tsx")).UsageScreen),
  settings: lazyScreen(async () => (await import("../screens/settings/SettingsScreen.tsx")).SettingsScreen),
  exam: lazyScreen(async () => (await import("../screens/exam/ExamScreen.tsx")).ExamScreen),
  lesson: lazyScreen(async () => (await import("../teach/LessonScreen.tsx")).LessonScreen),
  deck: lazyScreen(async () => (await import("../teach/DeckScreen.tsx")).DeckScreen),
  research: lazyScreen(async () => (await import("../screens/research/ResearchScreen.tsx")).ResearchScreen),
};
