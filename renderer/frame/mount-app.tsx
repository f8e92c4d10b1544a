/*
 * Starts the page: finds `#root`, installs three helpers and then renders the app. Without that
 * element it throws before any helper is installed.
 */
import { createRoot } from "react-dom/client";
import { keepFieldsClean } from "../kit/clean-fields.ts";
import { copyFormulasAsTyped } from "../kit/copied-formulas.ts";
import { guardDoubleClicks } from "../kit/double-click.ts";
import { AppRoot } from "./AppRoot.tsx";

export function mountApp() {
  const root = document.getElementById("root");
  if (!root) throw new Error("Thiếu phần tử #root.");
  keepFieldsClean();
  guardDoubleClicks();
  copyFormulasAsTyped();
  createRoot(root).render(<AppRoot />);
}
