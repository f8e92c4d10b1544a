import { defineConfig } from "vitest/config";

export default defineConfig({
  test: {
    include: ["**/*.test.ts", "**/*.test.tsx"],
    exclude: ["**/node_modules/**", "dist/**"],
    setupFiles: ["renderer/testing/setup.ts"],
    // Limits end what hangs and measure nothing: a busy machine takes ten times as long as a quiet one.
    testTimeout: 120_000,
    hookTimeout: 120_000,
    expect: { poll: { timeout: 30_000 } },
    // Many a test brings a browser or two.
    maxWorkers: "50%",
    // Whatever is tested, no real service hears of it.
    env: { BACKEND_URL: "http://127.0.0.1:9" },
  },
});
