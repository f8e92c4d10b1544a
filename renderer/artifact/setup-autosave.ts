/**
 * Saves the setup of an exam, a lesson plan or a deck while the teacher types. The form edits a working copy; one save
 * is in flight at a time, and each names the revision that the one before it made.
 */

import { useEffect, useState, useSyncExternalStore } from "react";
import { sameData } from "#core/artifact/fingerprint.ts";
import type { ArtifactHead, ShownVersion } from "#core/artifact/view.ts";
import type { CommandReply } from "#core/base/errors.ts";
import { UnsavedCopy } from "../shell/unsaved-work.ts";
import type { ErrorText } from "../shell/use-command-action.ts";
import { errorMessage } from "../texts/error-messages.ts";
import { type ArtifactSaves, savesOf, type Version } from "./saves.ts";

/** Milliseconds after the last change. */
export const setupAutosaveDelay = 800;

export type SaveBase = { versionId: string; revision: number };
type Stored<Setup> = { version: Version; model: { setup: Setup } };
type SetupCopy<Setup> = UnsavedCopy<{ versionId: string; setup: Setup }>;

type AutosaveOptions<Setup> = {
  save: (setup: Setup, base: SaveBase & { artifactId: string }) => Promise<CommandReply<{ version: Version }>>;
  errorText?: ErrorText;
};

export function SetupAutosave<Setup>(
  first: Stored<Setup>,
  { save, errorText = errorMessage }: AutosaveOptions<Setup>,
  copy: SetupCopy<Setup>,
  saves: ArtifactSaves,
) {
  let shown = { setup: first.model.setup, pending: false, error: null as string | null };
  let base = first.version;
  /** A change has not been sent. */
  let dirty = false;
  /** A save was refused because the version had moved on: the next view replaces the working copy. */
  let stale = false;
  /** The last save that was asked for. While it is `queued` behind another, it takes along what is typed. */
  let inFlight: Promise<boolean> | null = null;
  let queued = false;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const listeners = new Set<() => void>();

  function show(change: Partial<typeof shown> = {}) {
    shown = { ...shown, ...change, pending: dirty || inFlight !== null };
    for (const listener of listeners) listener();
  }

  const copyUnsaved = () => copy.write(dirty ? { versionId: base.id, setup: shown.setup } : null);

  async function send() {
    queued = true;
    const reply = await saves.send(base, (from) => {
      queued = false;
      dirty = false;
      return save(shown.setup, from);
    });
    if (!queued) inFlight = null;
    if (reply.ok) base = reply.data.version;
    else if (reply.code === "VERSION_STALE") {
      dirty = false;
      stale = true;
    } else dirty = true;
    copyUnsaved();
    show({ error: reply.ok ? null : errorText(reply.code, reply) });
    return reply.ok;
  }

  /** Sends what is pending now. Answers the version that holds it, or null when its save was refused. */
  async function flushSetupAutosave(): Promise<SaveBase | null> {
    clearTimeout(timer);
    if (dirty && !queued) inFlight = send();
    return (await inFlight) === false ? null : { versionId: base.id, revision: base.revision };
  }

  function scheduleSetupSave(setup: Setup) {
    dirty = true;
    clearTimeout(timer);
    timer = setTimeout(flushSetupAutosave, setupAutosaveDelay);
    show({ setup });
    copyUnsaved();
  }

  return {
    change: scheduleSetupSave,
    flush: flushSetupAutosave,
    /** Saves the setup as it is; of an approved version, that makes a new draft. */
    saveAsDraft() {
      if (!inFlight) scheduleSetupSave(shown.setup);
      return flushSetupAutosave();
    },
    /** Saves what a closed window left unsaved of this version. */
    resume() {
      const left = copy.read();
      if (!left || shown.pending) return;
      if (left.versionId !== base.id || sameData(left.setup, shown.setup)) return copy.write(null);
      scheduleSetupSave(left.setup);
      flushSetupAutosave();
    },
    /** Takes in a view that the screen has read. */
    follow({ version, model }: Stored<Setup>) {
      const isSameVersion = version.id === base.id;
      // The echo of our own save would take away the blank that the teacher has just typed: the store trims.
      if (!stale && isSameVersion && version.revision <= base.revision) return;
      if (stale || !shown.pending) {
        stale = false;
        dirty = false;
        base = version;
        show({ setup: model.setup });
      } else if (isSameVersion) base = version;
    },
    shown: () => shown,
    isOpen: () => listeners.size > 0,
    subscribe(listener: () => void) {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
  };
}

type SetupAutosave<Setup> = ReturnType<typeof SetupAutosave<Setup>>;

/** By artifact, that of the form that is open, or has gone and still saves. The next form goes on from there. */
const autosaves = new Map<string, SetupAutosave<unknown>>();

/**
 * For a job: `start` gets the version that holds all that she has typed in the setup, and is not called when that cannot
 * be saved.
 */
export async function afterSetupSaved({ id }: ArtifactHead, start: (saved?: SaveBase) => void) {
  const autosave = autosaves.get(id);
  let saved = await autosave?.flush();
  while (saved && autosave?.shown().pending) saved = await autosave.flush();
  if (saved !== null) start(saved);
}

/** For one artifact: the options of the first drawing hold for the form's whole life. Leaving it saves what is pending. */
export function useSetupAutosave<Setup>(
  view: Stored<Setup> & { artifact: ArtifactHead; version: ShownVersion; readOnly: boolean },
  options: AutosaveOptions<Setup>,
) {
  // An older version is only looked at.
  const { id } = view.version.current ? view.artifact : view.version;
  const [autosave] = useState(
    () =>
      (autosaves.get(id) as SetupAutosave<Setup> | undefined) ??
      SetupAutosave(view, options, UnsavedCopy(view.artifact, "setup"), savesOf(view.artifact)),
  );
  useEffect(() => autosave.follow(view), [autosave, view]);
  const isWritable = !view.readOnly && view.version.status === "draft";
  useEffect(() => {
    if (isWritable) autosave.resume();
  }, [autosave, isWritable]);
  useEffect(() => {
    autosaves.set(id, autosave as SetupAutosave<unknown>);
    addEventListener("pagehide", autosave.flush);
    return () => {
      removeEventListener("pagehide", autosave.flush);
      autosave.flush().then(() => autosave.isOpen() || autosaves.delete(id));
    };
  }, [autosave, id]);
  const { change, flush, saveAsDraft } = autosave;
  return { ...useSyncExternalStore(autosave.subscribe, autosave.shown), change, flush, saveAsDraft };
}
