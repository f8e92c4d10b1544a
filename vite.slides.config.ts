import { defineConfig } from "vite";

/** The slide runtime is built into one classic script, which the main process writes into every deck page. */
export default defineConfig({
  publicDir: false,
  build: {
    outDir: "dist/slides",
    target: "chrome131",
    lib: {
      entry: "main/teach/slides/runtime/main.ts",
      formats: ["iife"],
      name: "lxRuntime",
      fileName: () => "runtime.js",
    },
  },
});
