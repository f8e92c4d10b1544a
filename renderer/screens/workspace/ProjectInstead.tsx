import { useEffect } from "react";
import { navigate } from "../../shell/navigation.ts";
import { projectRoute, type Route } from "../../shell/routes.ts";

/** For the address of a document that this application has no editor for: leads on to the document's project. */
export function ProjectInstead({ route }: { route: Route }) {
  const projectId = route.params.id!;
  useEffect(() => navigate(projectRoute(projectId), { replace: true }), [projectId]);
  return null;
}
