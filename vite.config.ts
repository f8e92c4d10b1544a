import react from "@vitejs/plugin-react";
import { defineConfig } from "vite";

/** The interface is built into dist/renderer; the main process serves it from there, from memory. */
export default defineConfig({
  root: "renderer",
  base: "./",
  plugins: [react()],
  build: { outDir: "../dist/renderer", emptyOutDir: true, target: "chrome131", modulePreload: { polyfill: false } },
});
