import type { ComponentType } from "react";
import { ExamScreen } from "../screens/ExamScreen.tsx";
import { HomeScreen } from "../screens/HomeScreen.tsx";
import { ProjectScreen } from "../screens/ProjectScreen.tsx";
import { ProjectsScreen } from "../screens/ProjectsScreen.tsx";
import { ResearchScreen } from "../screens/ResearchScreen.tsx";
import { SettingsScreen } from "../screens/SettingsScreen.tsx";
import { UsageScreen } from "../screens/UsageScreen.tsx";
import { DeckScreen } from "../teach/DeckScreen.tsx";
import { LessonScreen } from "../teach/LessonScreen.tsx";
import type { Route, ScreenName } from "./routes.ts";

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
