import { defineConfig } from "vitest/config";

export default defineConfig({
  test: {
    include: ["**/*.test.ts", "**/*.test.tsx"],
    exclude: ["**/node_modules/**", "dist/**"],
    setupFiles: ["renderer/testing/setup.ts"],
    testTimeout: 30_000,
    hookTimeout: 60_000,
    // Whatever is tested, no real service hears of it.
    env: { BACKEND_URL: "http://127.0.0.1:9" },
  },
});
