/** Takes the steps of an update one at a time when the teacher asks for them, and shows in `ui` how they end. */
import { UPDATE_VERSION_PATTERN, type UpdateFailure } from "#core/app/update.ts";
import type { FeedListener, UpdateClient } from "./update-client.ts";
import type { CurrentUpdate } from "./update-state.ts";

interface DriverNeeds {
  feedUrl: string;
  ui: CurrentUpdate["ui"];
  /** Asked for when the client is first needed. */
  load: (feed: FeedListener) => Promise<UpdateClient>;
  /** The last run began to install a release, and did not succeed. */
  unfinished?: boolean;
  /** A release that could not start here. The check that every run begins with does not offer it; the teacher's own does. */
  passOver?: string;
}

/** Each step returns at once and ends in the background. */
export function UpdateDriver({ feedUrl, ui, load, unfinished = false, passOver }: DriverNeeds) {
  let client: UpdateClient | undefined;
  /** A check or a download runs: what is asked meanwhile is dropped. */
  let busy = false;
  let offered: string | undefined;
  let downloaded = unfinished;
  let latest: UpdateFailure = "check";
  if (unfinished) ui.failed("install");

  async function run(step: UpdateFailure, work: (client: UpdateClient) => Promise<void>) {
    latest = step;
    try {
      client ??= await load({ feedUrl, onProgress: ui.progress, onError: () => ui.failed(latest) });
      await work(client);
    } catch {
      ui.failed(step);
    }
  }

  const free = () => {
    busy = false;
  };

  return {
    check() {
      if (busy) return;
      busy = true;
      downloaded = false;
      const refused = passOver;
      passOver = undefined;
      ui.checking();
      run("check", async (client) => {
        const version = await client.check();
        offered = version !== undefined && UPDATE_VERSION_PATTERN.test(version) ? version : undefined;
        if (version === undefined) ui.current();
        else if (version === refused) ui.failed("start");
        else if (offered !== undefined) ui.available(offered);
        else ui.failed("check");
      }).then(free);
    },
    download() {
      if (busy || offered === undefined) return;
      busy = true;
      const version = offered;
      ui.downloading(version);
      run("download", async (client) => {
        await client.download();
        downloaded = true;
        ui.downloaded(version);
      }).then(free);
    },
    install() {
      if (downloaded) run("install", (client) => client.install());
    },
    /** For the very end of a run, whoever ended it. Never rejects. */
    async installOnQuit() {
      if (downloaded) await run("install", (client) => client.installOnQuit());
    },
  };
}
export type UpdateDriver = ReturnType<typeof UpdateDriver>;
