/*
 * Holds the hash text and the `Route` object to each other, in both directions. A table of hashes
 * goes through `parseRoute`, and each result through `formatRoute` and back, so an address that is
 * written can also be read. The later tests pin the exact text that is written, and then the
 * choice of the screen on which a stored conversation is opened again, which rests on both
 * functions.
 */
import { expect, test } from "vitest";
import { conversationRouteFor, formatRoute, openRouteForConversation, parseRoute, type Route } from "./routes.ts";

const id = "0a1b2c3d-0000-4000-8000-00000000000a";
/**
 * Differs from `id` in the last digit only. It serves as the artifact's id and, further down, as a
 * project to which the address does not belong.
 */
const other = "0a1b2c3d-0000-4000-8000-00000000000b";
const home: Route = { screen: "home", params: {} };
/**
 * Exactly `SEARCH_MAX` letters. The limit counts the decoded text, although `formatRoute` writes
 * each of these letters as nine characters; one letter more and the whole parameter is dropped,
 * not shortened.
 */
const long = "ờ".repeat(200);

// A bad parameter costs only itself: `s=61` is left out and the deck still opens. A bad path costs
// the whole address: a trailing slash, capitals in an id or one segment too many lead home.
test.each<[string, Route]>([
  ["#/settings?x=1", { screen: "settings", params: {} }],
  ["/settings", { screen: "settings", params: {} }],
  ["#/projects?level=k12&status=closed&q=", { screen: "projects", params: { level: "k12" } }],
  ["#/projects?q=to%C3%A1n+10&q=x", { screen: "projects", params: { q: "toán 10" } }],
  [`#/projects?q=${long}`, { screen: "projects", params: { q: long } }],
  [`#/projects?q=${long}o`, { screen: "projects", params: {} }],
  [`#/projects/${id}?chat=1&x=2`, { screen: "project", params: { id, chat: "1" } }],
  [`#/projects/${id}?chat=true`, { screen: "project", params: { id } }],
  [`#/projects/${id}/research/${other}`, { screen: "research", params: { id, researchId: other } }],
  [`#/projects/${id}/exams/${other}?step=plan&q=q12`, { screen: "exam", params: { id, examId: other, q: "q12" } }],
  [`#/projects/${id}/lessons/${other}?v=${id}`, { screen: "lesson", params: { id, lessonId: other, v: id } }],
  [`#/projects/${id}/decks/${other}?s=60&chieu=0`, { screen: "deck", params: { id, deckId: other, s: "60" } }],
  [`#/projects/${id}/decks/${other}?s=07`, { screen: "deck", params: { id, deckId: other } }],
  [`#/projects/${id}/decks/${other}?s=61&chieu=1`, { screen: "deck", params: { id, deckId: other, chieu: "1" } }],
  ["", home],
  ["#/home/", home],
  ["#/projects/", home],
  [`#/projects/${id}/`, home],
  [`#/projects/${id.toUpperCase()}`, home],
  [`#/projects/${id}/exams`, home],
  [`#/projects/${id}/exams/${other}/1`, home],
  [`#/projects/${id}/notes/${other}`, home],
  [`#x/projects/${id}`, home],
])("reads %s", (hash, route) => {
  expect(parseRoute(hash)).toEqual(route);
  // Compares routes, not texts, since the text may change on the way: "/settings" comes back as
  // "#/settings".
  expect(parseRoute(formatRoute(route))).toEqual(route);
});

test("writes the valid parameters only, in one order", () => {
  // The keys stand out of order on purpose, as the order written is that of the `QUERIES` table.
  // `s` is dropped because slides count from 1.
  const params = { id, deckId: other, chieu: "1", step: "slides", s: "0" };
  expect(formatRoute({ screen: "deck", params })).toBe(`#/projects/${id}/decks/${other}?step=slides&chieu=1`);
  expect(formatRoute({ screen: "projects", params: { q: "toán 10", level: "k12" } })).toBe(
    "#/projects?level=k12&q=to%C3%A1n+10",
  );
  expect(formatRoute({ screen: "projects", params: { q: `${long}o` } })).toBe("#/projects");
});

test("a conversation is opened again where it was held, if that is a screen of its project", () => {
  const chat: Route = { screen: "project", params: { id, chat: "1" } };
  const deck = `#/projects/${id}/decks/${other}?s=3`;
  // The slide is kept but `chieu` is not, so opening the conversation does not start the
  // presentation again.
  expect(conversationRouteFor(`${deck}&chieu=1`, id)).toBe(deck);
  // `other` is in this address, but as the deck's id; only the project's id is compared.
  expect(conversationRouteFor(deck, other)).toBeNull();
  expect(conversationRouteFor("#/settings", id)).toBeNull();
  expect(openRouteForConversation(deck, id)).toEqual(parseRoute(deck));
  expect(openRouteForConversation(deck, other)).toEqual({ screen: "project", params: { id: other, chat: "1" } });
  // The project's own screen gains `chat: "1"` even though the stored address had none.
  expect(openRouteForConversation(`#/projects/${id}`, id)).toEqual(chat);
  expect(openRouteForConversation(null, id)).toEqual(chat);
});
