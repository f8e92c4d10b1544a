/** For tests and measurements that are not about a teacher's very first start. */
import { existsSync } from "node:fs";
import { ONBOARDING_VERSION } from "#core/app/onboarding.ts";
import { readOnboardingState, writeOnboardingState } from "#data/app/onboarding.ts";
import { AppPaths } from "#main/host/app-paths.ts";
import { migrationsFolder, StoreHandle } from "#main/host/store-handle.ts";

/** Gives a new user-data folder the store of someone who has taken the tour. One that has a store is left alone. */
export function skipWelcome(userData: string) {
  const { storeDir } = AppPaths(userData);
  if (existsSync(storeDir)) return;
  const store = StoreHandle(storeDir, migrationsFolder());
  const state = readOnboardingState(store.db(), []);
  writeOnboardingState(store.db(), { ...state, status: "done", version: ONBOARDING_VERSION }, new Date());
  store.close();
}
