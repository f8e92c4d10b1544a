import react from "@vitejs/plugin-react";
import { defineConfig, type Plugin } from "vite";

/**
 * Has the page load the fonts of its first screen beside its scripts: found only with the first text, they would hold
 * it up. Nothing there is bold.
 */
const preloadFonts: Plugin = {
  name: "preload-fonts",
  transformIndexHtml: {
    order: "post",
    handler: (_html, { bundle = {} }) =>
      Object.keys(bundle)
        .filter((file) => /be-vietnam-pro.*-[456]00-.*\.woff2$/.test(file))
        .map((file) => ({
          tag: "link",
          attrs: { rel: "preload", as: "font", type: "font/woff2", crossorigin: true, href: `./${file}` },
          injectTo: "head",
        })),
  },
};

/** The interface is built into dist/renderer; the main process serves it from there, from memory. */
export default defineConfig({
  root: "renderer",
  base: "./",
  plugins: [react(), preloadFonts],
  build: {
    outDir: "../dist/renderer",
    emptyOutDir: true,
    target: "chrome131",
    modulePreload: { polyfill: false },
    rolldownOptions: {
      output: {
        // The browser reads several files at the same time, which opens the page sooner than one large file.
        codeSplitting: {
          groups: [
            { name: "react", test: /node_modules[\\/](react|scheduler)/ },
            { name: "zod", test: /node_modules[\\/]zod/ },
          ],
        },
      },
    },
  },
});
