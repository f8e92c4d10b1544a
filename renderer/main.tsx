import "./shell/no-generated-code.ts";
import { createRoot } from "react-dom/client";

const { lessora } = globalThis as unknown as {
  lessora: { invoke(command: string, input: unknown): Promise<{ ok: boolean }> };
};

async function ping() {
  const reply = await lessora.invoke("ping", {});
  document.title = reply.ok ? "Lessora" : "Lessora?";
}

createRoot(document.getElementById("root")!).render(
  <button type="button" onClick={ping}>
    Lessora
  </button>,
);
