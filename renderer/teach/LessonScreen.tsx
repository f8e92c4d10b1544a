import { ProjectInstead } from "../screens/workspace/ProjectInstead.tsx";
import type { Route } from "../shell/routes.ts";

export const LessonScreen = ({ route }: { route: Route }) => <ProjectInstead route={route} />;
