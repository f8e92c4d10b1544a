/** What a core is made from, without a desktop: for tests and for the processes that they start. */

import type { CoreInputs } from "../host/app-core.ts";
import type { AppPaths } from "../host/app-paths.ts";
import type { OsEncryption } from "../host/secrets.ts";
import type { ShellServices } from "../host/shell-services.ts";
import { DeckDocStore } from "../windows/deck-docs.ts";

/** Unreadable at a glance, and nothing more. */
export const testEncryption: OsEncryption = {
  available: () => true,
  encrypt: (text) => Buffer.from(text).map((byte) => byte ^ 255),
  decrypt: (bytes) => Buffer.from(bytes.map((byte) => byte ^ 255)).toString(),
};

export const testInputs = (paths: AppPaths): CoreInputs & { deckDocs: DeckDocStore } => ({
  paths,
  deckDocs: DeckDocStore(),
  encryption: testEncryption,
  emit: () => {},
  emitStream: () => {},
  // A test gives the operations that it needs.
  shell: { isFullScreen: () => false, discardWindowData() {}, async renewWindows() {} } as ShellServices,
  env: {},
  isPackaged: false,
  appVersion: "1.2.3",
  platform: "linux",
  glass: false,
  deviceName: "may-giao-vien",
});
