/**
 * Sends the changes of an artifact one after another, whichever screen asks for them, even one that has closed since.
 * Each names the version that the one before it has led to, and the artifact's editor shows at once what it has answered.
 * After a refusal the editor reads the artifact again.
 */
import { useEffect, useEffectEvent } from "react";
import type { ShownVersion } from "#core/artifact/view.ts";
import type { CommandReply } from "#core/base/errors.ts";

export type Version = Pick<ShownVersion, "id" | "revision"> & { current?: boolean };
type View = { version: Version };
/** Hears how a change of the version `of` has ended; without a `view` it was refused, or has left that as it was. */
type Editor = (of: string, view?: View) => void;

export function ArtifactSaves(artifactId: string) {
  let last: Promise<unknown> = Promise.resolve();
  /** By version, what the newest change of it has made: its next revision, or the draft after an approved one. */
  const successors = new Map<string, Version>();
  let editor: Editor | null = null;

  function newest(version: Version): Version {
    const next = successors.get(version.id);
    return !next || (next.id === version.id && next.revision <= version.revision) ? version : newest(next);
  }

  /** Waits for the changes under way, and names what they have made of the version. One that is not current stays. */
  async function settled(version: Version) {
    await last;
    const { id: versionId, revision } = version.current === false ? version : newest(version);
    return { artifactId, versionId, revision };
  }

  return {
    settled,
    send<Data extends object>(
      version: Version,
      change: (base: Awaited<ReturnType<typeof settled>>) => Promise<CommandReply<Data>>,
    ) {
      const sent = settled(version).then(async (base) => {
        const reply = await change(base);
        const view = reply.ok && "version" in reply.data ? (reply.data as Data & View) : undefined;
        if (view) successors.set(base.versionId, view.version);
        editor?.(base.versionId, view);
        return reply;
      });
      last = sent;
      return sent;
    },
    /** The function returned closes the editor. It answers after the last change: whether no other has opened since. */
    open(next: Editor) {
      editor = next;
      return async () => {
        editor = null;
        // A form that closes with its editor sends its last change after this.
        let awaited: unknown;
        while (awaited !== last) {
          awaited = last;
          await awaited;
        }
        return editor === null;
      };
    },
  };
}
export type ArtifactSaves = ReturnType<typeof ArtifactSaves>;

const saves = new Map<string, ArtifactSaves>();
export function savesOf({ id }: { id: string }) {
  const found = saves.get(id) ?? ArtifactSaves(id);
  saves.set(id, found);
  return found;
}

/** For the artifact's editor. An answer is shown only where no view has arrived yet, or that of the version it has changed. */
export function useSavedView<Shown extends View>(
  id: string,
  { data, show, reload }: { data: Shown | undefined; show: (view: Shown) => void; reload: () => void },
  onNewDraft = () => {},
) {
  const take = useEffectEvent<Editor>((of, view) => {
    if (!view) return reload();
    const isNewDraft = view.version.id !== of;
    if (data && (data.version.id !== of || (!isNewDraft && view.version.revision < data.version.revision))) return;
    if (data && isNewDraft) onNewDraft();
    show(view as Shown);
  });
  useEffect(() => {
    const close = savesOf({ id }).open((of, view) => take(of, view));
    return () => void close().then((isLast) => isLast && saves.delete(id));
  }, [id]);
}
