/**
 * Bundles the main process and its threads into one flat folder. What the sources load late is loaded late there too,
 * each from a file of its own.
 */
import { basename, dirname, join, relative } from "node:path";
import { build, type Plugin } from "rolldown";
import * as sourceSettings from "#main/host/build-settings.ts";
import { root } from "./tools.ts";

/** What a build may be given in place of the values of `build-settings.ts`. */
export type BuildSettings = Partial<
  Record<"appVersion" | "backendAddress" | "updateFeedAddress" | "updatePublicKey", string>
>;

const OWN_CODE = { include: /\.ts$/, exclude: /node_modules/ };

function buildSettings(given: BuildSettings): Plugin {
  const { resourcesPath: _, ...values } = { ...sourceSettings, ...given, isPackaged: true };
  const code = [
    'import { join } from "node:path";',
    'export const resourcesPath = join(import.meta.dirname, "../resources");',
    ...Object.entries(values).map(([name, value]) => `export const ${name} = ${JSON.stringify(value)};`),
  ].join("\n");
  return { name: "build-settings", load: { filter: { id: /main\/host\/build-settings\.ts$/ }, handler: () => code } };
}

/** A script that is named as `new URL("./thread.ts", import.meta.url)` is an entry of its own. */
const threads: Plugin = {
  name: "threads",
  transform: {
    filter: { id: OWN_CODE, code: "import.meta.url" },
    handler(code, file) {
      return code.replace(/"([^"]+\.ts)"(?=,\s*import\.meta\.url)/g, (_, path: string) => {
        const id = join(dirname(file), path);
        const fileName = `${relative(root, id).replaceAll("/", "-").slice(0, -".ts".length)}.mjs`;
        this.emitFile({ type: "chunk", id, fileName });
        return JSON.stringify(`./${fileName}`);
      });
    },
  },
};

/** A module without types is imported by a name in a constant, which hides it from the bundler too. */
const namedImports: Plugin = {
  name: "named-imports",
  transform: {
    filter: { id: OWN_CODE, code: /import\([A-Z]/ },
    handler: (code, file) =>
      code.replace(/(?<=import\()[A-Z_]+(?=\))/g, (constant) => {
        const name = new RegExp(`const ${constant} = ("[^"]+")`).exec(code)?.[1];
        if (!name) throw new Error(`${file} imports ${constant}, which is no constant of that file.`);
        return name;
      }),
  },
};

/** Refuses what would work from the sources, and only there. */
const installedOnly: Plugin = {
  name: "installed-only",
  transform: {
    filter: { id: OWN_CODE },
    handler(code, file) {
      if (/^(dev|e2e)\/|\/testing\/|\.test\./.test(relative(root, file))) {
        throw new Error(`${file} is for developers, and the application imports it.`);
      }
      if (code.includes("import.meta.dirname") && !code.includes("resourcesPath")) {
        throw new Error(`${file} looks for files beside itself. An installed build has them in \`resourcesPath\`.`);
      }
    },
  },
};

export async function bundleMainProcess(dir: string, settings: BuildSettings) {
  await build({
    cwd: root,
    input: { entry: "main/entry.ts" },
    platform: "node",
    plugins: [buildSettings(settings), threads, namedImports, installedOnly],
    onLog(_level, { code, message }) {
      if (code === "UNRESOLVED_IMPORT") throw new Error(message);
    },
    output: {
      dir,
      format: "esm",
      entryFileNames: "[name].mjs",
      chunkFileNames: ({ name }) => `${basename(name)}-[hash].mjs`,
      comments: false,
      // Names stay: errors are told by theirs, and some functions are sent to a page as their text.
      minify: { compress: false, mangle: false, codegen: { removeWhitespace: true } },
    },
  });
}
