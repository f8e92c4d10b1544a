/*
 * Checks which addresses the store of deck pages answers, and where a frame may navigate. Pages go
 * in through `put`, whose address is then the only key to them.
 */
import { expect, test } from "vitest";
import { DeckDocStore, isAllowedDeckNavigation, serveDeckScheme } from "./deck-docs.ts";

test("the newest eight pages are served, and nothing but their exact addresses", () => {
  const docs = DeckDocStore();
  const serve = serveDeckScheme(docs);
  const addresses = Array.from({ length: 9 }, (_, index) => docs.put(`page ${index}`));
  // Nine pages went in, so page 0 has been pushed out and gives an empty body.
  expect(addresses.map((address) => serve(address).body)).toEqual([
    "",
    ...addresses.slice(1).map((_, i) => `page ${i + 1}`),
  ]);
  const address = addresses[8]!;
  const upper = address.replace(/[^/]+$/, (uuid) => uuid.toUpperCase());
  // Near misses of an address that does work: each differs from it in one respect.
  const wrong = [
    `${address}?a`,
    `${address}/a`,
    upper,
    address.replace("doc", "other"),
    address.replace("lx-deck", "https"),
  ];
  for (const other of wrong) {
    const { status, headers } = serve(other);
    expect([status, headers.map(([name]) => name)]).toEqual([
      404,
      ["content-security-policy", "content-security-policy", "x-content-type-options", "content-type"],
    ]);
    expect(headers[3]![1]).toBe("text/plain; charset=utf-8");
  }
  // The fragment is no part of the lookup.
  expect(serve(`${address}#3`)).toMatchObject({ status: 200, body: "page 8" });
});

const deck = (digit: string) => `lx-deck://doc/${digit.repeat(8)}-0000-4000-8000-000000000000`;

// An empty start stands for a new frame. Once a frame shows a deck page, only that same page is
// allowed, whatever its fragment.
test.each([
  ["a new frame opens a deck page", "", deck("a"), true],
  ["a frame that showed something else", "https://app.invalid/", deck("a"), true],
  ["a reload", deck("a"), `${deck("a")}#2`, true],
  ["another deck page", deck("a"), deck("b"), false],
  ["from another host of the scheme", "lx-deck://other/", deck("b"), false],
  ["a query", "", `${deck("a")}?x=1`, false],
  ["the web", deck("a"), "https://example.com/", false],
])("frame navigation: %s", (_, from, to, allowed) => expect(isAllowedDeckNavigation(from, to)).toBe(allowed));
