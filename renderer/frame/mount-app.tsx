import { createRoot } from "react-dom/client";
import { AppRoot } from "./AppRoot.tsx";

export function mountApp() {
  const root = document.getElementById("root");
  if (!root) throw new Error("Thiếu phần tử #root.");
  createRoot(root).render(<AppRoot />);
}
