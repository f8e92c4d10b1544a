/** How the teacher wishes to be shown and addressed on this machine: three settings of the store. */
import type { z } from "zod";
import { Profile } from "#core/app/session.ts";
import { getAppSetting, setAppSetting } from "#data/base/settings.ts";
import type { AppCore } from "../host/app-core.ts";

/** Anything that cannot be read counts as not set; so does everything while a sign-out has the store closed. */
export function readProfile(core: AppCore): Profile {
  const read = <Value>(field: keyof Profile, schema: z.ZodType<Value>) =>
    schema.safeParse(getAppSetting(core.store.db(), `profile.${field}`)).data ?? null;
  try {
    const name = read("name", Profile.shape.name);
    return {
      name: name?.trim() ? name : null,
      honorific: read("honorific", Profile.shape.honorific),
      avatar: read("avatar", Profile.shape.avatar),
    };
  } catch {
    return { name: null, honorific: null, avatar: null };
  }
}

/** An empty name is none. */
export function saveProfile(core: AppCore, profile: Profile) {
  const at = core.clock();
  const save = (field: keyof Profile) => setAppSetting(core.store.db(), `profile.${field}`, profile[field] || null, at);
  save("name");
  save("honorific");
  save("avatar");
}
