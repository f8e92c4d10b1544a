/*
 * Joins the names of the screens to the components that draw them, so that a parsed route is
 * enough to find what to show.
 */
import type { ComponentType } from "react";
import { ExamScreen } from "../screens/exam/ExamScreen.tsx";
import { HomeScreen } from "../screens/home/HomeScreen.tsx";
import { ProjectsScreen } from "../screens/projects/ProjectsScreen.tsx";
import { ResearchScreen } from "../screens/research/ResearchScreen.tsx";
import { SettingsScreen } from "../screens/settings/SettingsScreen.tsx";
import { UsageScreen } from "../screens/usage/UsageScreen.tsx";
import { ProjectScreen } from "../screens/workspace/ProjectScreen.tsx";
import { DeckScreen } from "../teach/DeckScreen.tsx";
import { LessonScreen } from "../teach/LessonScreen.tsx";
import type { Route, ScreenName } from "./routes.ts";

/**
 * The `Record` over `ScreenName` makes a screen without a component a type error. Each component
 * gets the whole route and takes its own ids from the parameters.
 */
export const screenTable: Record<ScreenName, ComponentType<{ route: Route }>> = {
  home: HomeScreen,
  projects: ProjectsScreen,
  project: ProjectScreen,
  usage: UsageScreen,
  settings: SettingsScreen,
  exam: ExamScreen,
  lesson: LessonScreen,
  deck: DeckScreen,
  research: ResearchScreen,
};
