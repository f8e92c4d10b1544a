/*
 * Follows an address through filter and query, then writes the filter back and reads it again.
 * Unknown levels and default statuses drop out; spaces around a search survive in the filter but
 * not in the query.
 */
import { expect, test } from "vitest";
import { formatRoute, parseRoute } from "../../shell/routes.ts";
import { projectsFilterFromRoute, projectsQuery, projectsRouteParams } from "./list.ts";

test.each([
  ["#/projects", { status: "active" }],
  ["#/projects?status=active&level=x", { status: "active" }],
  ["#/projects?level=k12&status=archived&q=+to%C3%A1n+", { level: "k12", status: "archived", query: "toán" }],
  ["#/projects?q=++", { status: "active" }],
])("%s lists what it says, and is written again from its filter", (hash, query) => {
  const filter = projectsFilterFromRoute(parseRoute(hash));
  expect(projectsQuery(filter)).toEqual(query);
  const written = formatRoute({ screen: "projects", params: projectsRouteParams(filter) });
  // Compares filters, not addresses, since "status=active" is not written again.
  expect(projectsFilterFromRoute(parseRoute(written))).toEqual(filter);
});
