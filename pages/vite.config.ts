import { defineConfig } from "vite";

/** The page window is built into dist/pages, as one script: the PDF renderer is nearly all of it. */
export default defineConfig({
  root: "pages",
  base: "./",
  build: {
    outDir: "../dist/pages",
    emptyOutDir: true,
    target: "chrome131",
    modulePreload: false,
    chunkSizeWarningLimit: 2500,
  },
});
