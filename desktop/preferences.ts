/** Settings that a browser takes only from its profile. They keep it from remembering and correcting what users type. */
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";

type Settings = { [name: string]: boolean | Settings };

const PREFERENCES: Settings = {
  // Otherwise what was typed into a field is stored, and offered below the next one of that name.
  autofill: { profile_enabled: false, credit_card_enabled: false },
  credentials_enable_service: false,
  browser: { enable_spellchecking: false },
};

function read(file: string): Settings {
  try {
    return JSON.parse(readFileSync(file, "utf8"));
  } catch {
    // A new profile has none, and a broken one is replaced by the browser too.
    return {};
  }
}

const merged = (old: Settings, wanted: Settings): Settings => ({
  ...old,
  ...Object.fromEntries(
    Object.entries(wanted).map(([name, value]) => [
      name,
      typeof value === "object" ? merged((old[name] ?? {}) as Settings, value) : value,
    ]),
  ),
});

/** To be called while no browser runs on the profile. */
export function setPreferences(profile: string) {
  const folder = join(profile, "Default");
  const file = join(folder, "Preferences");
  mkdirSync(folder, { recursive: true });
  writeFileSync(file, JSON.stringify(merged(read(file), PREFERENCES)));
}
