// @vitest-environment jsdom
import { renderHook } from "@testing-library/react";
import { expect, test, vi } from "vitest";
import type { CommandReply } from "#core/base/errors.ts";
import { ArtifactSaves, savesOf, useSavedView } from "./saves.ts";

const version = (id: string, revision: number) => ({ id, revision });

test("changes from several screens go one after the other, and shown are the answers of each", async () => {
  const saves = ArtifactSaves("a");
  const shown: string[] = [];
  saves.open((of, view) => shown.push(`${of} > ${view?.version.id} ${view?.version.revision}`));
  const sent: string[] = [];
  const answers: ((reply: CommandReply<object>) => void)[] = [];
  const change = (from: ReturnType<typeof version>) =>
    saves.send(from, ({ versionId, revision }) => {
      sent.push(`${versionId} ${revision}`);
      return new Promise<CommandReply<object>>((resolve) => answers.push(resolve));
    });

  // All three were asked for on screens that show the approved version.
  const changes = [1, 2, 3].map(() => change(version("v1", 4)));
  const settled = saves.settled(version("v1", 4));
  const replies: CommandReply<object>[] = [
    { ok: true, data: { version: version("v2", 1) } },
    { ok: false, code: "STORE_FAILED" },
    { ok: true, data: { version: version("v2", 2) } },
  ];
  for (const [at, reply] of replies.entries()) {
    await expect.poll(() => answers).toHaveLength(at + 1);
    answers[at]!(reply);
    expect(await changes[at]).toBe(reply);
  }
  expect(sent).toEqual(["v1 4", "v2 1", "v2 1"]);
  expect(shown).toEqual(["v1 > v2 1", "v2 > undefined undefined", "v2 > v2 2"]);
  expect(await settled).toEqual({ artifactId: "a", versionId: "v2", revision: 2 });
  expect(await saves.settled({ ...version("v1", 4), current: false })).toMatchObject({ versionId: "v1" });
  expect(await saves.settled(version("v2", 7))).toMatchObject({ revision: 7 });
});

test("what a save answers is shown also where the artifact is still being read anew", async () => {
  const show = vi.fn();
  renderHook(() => useSavedView("b", { data: undefined, show, reload() {} }));
  const view = { version: version("v1", 2) };
  await savesOf({ id: "b" }).send(version("v1", 1), async () => ({ ok: true, data: view }));
  expect(show).toHaveBeenCalledWith(view);
});
