import type { Route } from "../../shell/routes.ts";
import { ProjectInstead } from "../workspace/ProjectInstead.tsx";

export const ExamScreen = ({ route }: { route: Route }) => <ProjectInstead route={route} />;
