// @vitest-environment jsdom
import { render, screen } from "@testing-library/react";
import { test } from "vitest";
import { lazyScreen } from "./lazy-screen.tsx";

test("a screen that was read beforehand is drawn at once, so that no key comes between", async () => {
  const Chat = lazyScreen(async () => () => <p>Trò chuyện</p>);
  await Chat.prepare();
  render(<Chat />);
  screen.getByText("Trò chuyện");
});
