// @vitest-environment jsdom
import { act, renderHook } from "@testing-library/react";
import { useState } from "react";
import { beforeEach, expect, test, vi } from "vitest";
import { installFakeBridge } from "../testing/fake-bridge.ts";
import { teachTexts } from "../texts/teach-texts.ts";
import { useWishRewrite } from "./use-wish-rewrite.ts";

beforeEach(() => {
  installFakeBridge({
    briefTeachWish: ({ text }) => ({
      mon: "toan",
      monTen: "Toán",
      lop: 10,
      chuDe: "",
      tenBai: "",
      thieu: [],
      vietLai: `${text}!`,
    }),
  });
});

test("undo leads back to the teacher's own words after two rewrites; an answer to an older text is dropped", async () => {
  const { result } = renderHook(() => {
    const [text, setText] = useState("đề dễ");
    return { text, setText, ...useWishRewrite("exam", text, setText) };
  });
  await act(() => result.current.run());
  await act(() => result.current.run());
  expect(result.current).toMatchObject({ text: "đề dễ!!", notice: teachTexts.rewriteDone });
  act(() => result.current.undo());
  expect(result.current).toMatchObject({ text: "đề dễ", canUndo: false });

  let running: Promise<void>;
  act(() => {
    running = result.current.run();
    result.current.setText("đề khó");
  });
  await act(() => running);
  expect(result.current).toMatchObject({ text: "đề khó", busy: false });
});

test("an answer that comes to a closed form changes nothing", async () => {
  const setText = vi.fn();
  const { result, unmount } = renderHook(() => useWishRewrite("exam", "đề dễ", setText));
  let running: Promise<void>;
  act(() => {
    running = result.current.run();
  });
  unmount();
  await act(() => running);
  expect(setText).not.toHaveBeenCalled();
});
