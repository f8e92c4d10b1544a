// @vitest-environment jsdom
import { act, renderHook } from "@testing-library/react";
import { expect, test } from "vitest";
import { lessonBody } from "#core/testing/teach.ts";
import { installFakeBridge } from "../../testing/fake-bridge.ts";
import { fakeLesson } from "../../testing/fake-teach.ts";
import { usePlanDraft } from "./use-plan-draft.ts";

test("edits that are discarded during a save leave what is being saved", async () => {
  // A promise that never settles keeps the save in flight, so `sent` stays set for the whole test.
  installFakeBridge({ saveLessonBody: () => new Promise(() => {}) });
  const stored = lessonBody({ noiDung: "gốc" });
  const view = fakeLesson({ body: stored });
  const open = () => renderHook(() => usePlanDraft(view, stored));
  const { result, unmount } = open();
  const type = (noiDung: string) => act(() => result.current.edit(() => lessonBody({ noiDung })));
  type("đã gửi");
  act(() => void result.current.save());
  type("bỏ");
  // Discarding and unmounting share one act, so no effect runs in between: the copy is right only
  // because discard writes it itself.
  act(() => {
    result.current.discard();
    unmount();
  });
  // The stored body still reads "gốc", so this text can only come from the copy.
  expect(open().result.current.body).toEqual(lessonBody({ noiDung: "đã gửi" }));
});
