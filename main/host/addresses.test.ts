/*
 * Checks how the backend and update addresses are taken from the environment, with one table of
 * inputs driving both. An unusable value must give the same result as an unset one.
 */
import { expect, test } from "vitest";
import { backendUrl, devBackendWarning, updateFeedUrl } from "./addresses.ts";

test.each([
  ["a local backend", " http://127.0.0.1:8080// ", "http://127.0.0.1:8080"],
  ["a path", "https://truong.vn/ai/", "https://truong.vn/ai"],
  ["another scheme", "file:///etc/passwd", undefined],
  ["blanks", "   ", undefined],
  ["no address", "truong.vn", undefined],
  ["nothing", undefined, undefined],
])("servers can be named by the environment: %s", (_, text, url) => {
  const backend = backendUrl({ BACKEND_URL: text });
  const feed = updateFeedUrl({ UPDATE_FEED_URL: text });
  expect(backend).toEqual(url ? { url, source: "env" } : { ...backendUrl({}), source: "default" });
  // The feed address ends in exactly one slash, the backend's in none.
  expect(feed).toBe(url ? `${url}/` : updateFeedUrl({}));
  // An unpackaged run warns only when it falls back to the default backend.
  expect(devBackendWarning({ isPackaged: false, ...backend }) === undefined).toBe(url !== undefined);
  expect(devBackendWarning({ isPackaged: true, ...backend })).toBeUndefined();
});
