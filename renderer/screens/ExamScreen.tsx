/*
 * Hands its route on to `ProjectInstead` and draws nothing of its own.
 */
import type { Route } from "../shell/routes.ts";
import { ProjectInstead } from "./ProjectInstead.tsx";

export const ExamScreen = ({ route }: { route: Route }) => <ProjectInstead route={route} />;
