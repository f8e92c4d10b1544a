/** Runs before every test file. What a screen is waited for may take more than the usual second on a busy machine. */
if (typeof document !== "undefined") (await import("@testing-library/react")).configure({ asyncUtilTimeout: 15_000 });

export {};
