/**
 * The one place where the services of the main process are made and joined. From top to bottom it is the order in which
 * they come to life; each domain joins with its commands and its hooks, and hands on its services.
 */

import { CONVERSATION_COMMANDS } from "#core/assistant/commands.ts";
import { PROJECT_SPACE_COMMANDS } from "#core/assistant/project-space.ts";
import { DOCUMENT_COMMANDS } from "#core/documents/commands.ts";
import { PAGE_IMAGE_COMMANDS } from "#core/documents/page-image.ts";
import { enableAiForAllProjects } from "#data/projects/records.ts";
import { composeAi, composeJobs } from "./ai/compose.ts";
import type { OutlineHook } from "./ai/jobs/outline-note.ts";
import { storeAccount } from "./app/account.ts";
import { displayReportCommands } from "./app/display-report-commands.ts";
import { OnboardingService, onboardingCommands } from "./app/onboarding.ts";
import { projectCommands } from "./app/project-commands.ts";
import { jobQuickStartEvent, QuickStartRecorder, recordQuickStartSteps } from "./app/quick-start.ts";
import { type SignOutState, sessionCommands } from "./app/session-commands.ts";
import { settingsCommands } from "./app/settings-commands.ts";
import type { SignOutHook } from "./app/sign-out.ts";
import type { ChatSide } from "./assistant/chat/service.ts";
import type { SpawnWorker } from "./documents/engine/worker-pool.ts";
import { composeResearch } from "./documents/research/compose.ts";
import { composeRetrieval } from "./documents/retrieval/compose.ts";
import { composeExamExport, composeExams } from "./exam/compose.ts";
import { StandardsPack } from "./exam/standards-pack.ts";
import { composeExports } from "./export/compose.ts";
import { auditActor, type CoreInputs, createAppCore } from "./host/app-core.ts";
import { basicCommands } from "./host/basic-commands.ts";
import { mergeHandlerTables } from "./host/command-host.ts";
import { setDiagnosticsSink } from "./host/diagnostics.ts";
import type { Domain } from "./host/domain.ts";
import { removeLeftovers } from "./host/leftovers.ts";
import { afterFirstScreen } from "./host/on-demand.ts";
import type { Account } from "./host/secrets.ts";
import { composeLessons } from "./teach/compose.ts";
import { composeDecks } from "./teach/deck/compose.ts";
import { composeSlides } from "./teach/slides/compose.ts";
import { composeUpdates } from "./updates/compose.ts";
import type { DeckDocStore } from "./windows/deck-docs.ts";

/**
 * Composing already does work: it makes the core, switches AI on and stores the account. What a
 * domain gives as its start hook waits until start() of the result is called.
 */
export function composeApp({
  account = {},
  ...inputs
}: CoreInputs & { account?: Account; deckDocs: DeckDocStore; documentWorker?: SpawnWorker }) {
  // The order of this list is a rule of its own: start() walks it forwards and stop() backwards,
  // so a domain has to join after those whose services it uses while it stops.
  const domains: Domain[] = [];
  // The session commands get this very array before the later domains have joined. It must
  // therefore be filled in place and never replaced, or the hooks of the later domains would land
  // in a list nobody reads.
  const beforeSignOut: SignOutHook[] = [];
  // Returns the domain with its own type, so that a call can be unpacked on the spot, as with
  // client and server below.
  function join<Joined extends Domain>(domain: Joined) {
    domains.push(domain);
    if (domain.beforeSignOut) beforeSignOut.push(domain.beforeSignOut);
    return domain;
  }

  const core = createAppCore(inputs);
  // Set ahead of the first step that may fail, so that what goes wrong from here on has a place to
  // be recorded.
  setDiagnosticsSink(core.diag.record);
  try {
    // A failure here is recorded and composing goes on: the app still opens when this step throws.
    enableAiForAllProjects(core.store.db(), (level) => auditActor(core, level));
  } catch (error) {
    core.diag.record({ area: "startup", step: "enable_ai", error });
  }
  // Joined first and so stopped last: the store closes after the stop hooks of all other domains
  // have run.
  join({ commands: [basicCommands(core)], stop: core.store.close });

  // Once the first screen has what it needs of the disk.
  join({ start: () => setTimeout(removeLeftovers, 3000, core.paths).unref() });

  const quickStart = QuickStartRecorder({ core });

  const { client, connectivity, server } = join(composeAi({ core }));

  const accountNotKept = !storeAccount(core.secrets, account);
  // One mutable object, shared by the session commands, the assistant and the decks. Pass it on as
  // it is, since a copy would not show the others that a sign-out is running.
  const signOutState: SignOutState = { running: false };
  join({
    commands: [
      sessionCommands({ core, server, connectivity, beforeSignOut, signOutState, accountNotKept }),
      displayReportCommands({ core, client }),
    ],
  });

  const standards = StandardsPack({ core });

  const retrieval = join(composeRetrieval({ core }));

  // The command tables are given at once, while the assistant's code is imported inside the
  // callback. Others reach it through the async assistant.services(), not through a plain value.
  const assistant = join(
    afterFirstScreen({ ...PROJECT_SPACE_COMMANDS, ...CONVERSATION_COMMANDS }, async () =>
      (await import("./assistant/compose.ts")).composeAssistant({
        core,
        client,
        server,
        connectivity,
        standards,
        retrieval,
        signOutState,
        // A function, because decks is a const declared further down. Reading it here directly
        // could hit it before it has a value, which throws; the call puts the read off.
        side: (): ChatSide => decks.liveEdits,
        onAnswered: () => quickStart.record({ kind: "assistant_answered" }),
      }),
    ),
  );

  join({ commands: [settingsCommands({ core })] });

  // The check takes a tenth of a second, in which the first screen would wait for its data.
  join({ start: () => setTimeout(standards.get, 1000).unref() });

  // Asks for the retrieval service on each call, so that making the hook does not yet need the
  // service.
  const outline: OutlineHook = async (projectId, budget) => (await retrieval.service()).outlineForAi(projectId, budget);
  const { kit } = join(
    composeJobs({
      core,
      client,
      server,
      connectivity,
      outline,
      // Whether the project is the sample is asked when the job ends, with the project of that
      // job.
      onEnded: (job) => quickStart.record(jobQuickStartEvent(job, quickStart.isSample(job.projectId))),
    }),
  );

  const artifactNeeds = { core, standards, client, connectivity, kit };
  const exams = join(composeExams(artifactNeeds));

  const sources = join(
    afterFirstScreen({ ...DOCUMENT_COMMANDS, ...PAGE_IMAGE_COMMANDS }, async () => {
      // Imported on demand like the assistant, whose services are awaited next because each
      // finished reading goes to analysis.enqueue. The assistant's own loading must not wait for
      // these services in turn, or neither would ever finish.
      const { composeDocuments } = await import("./documents/compose.ts");
      const { analysis } = await assistant.services();
      return composeDocuments({ core, retrieval, documentWorker: inputs.documentWorker, onRead: analysis.enqueue });
    }),
  );

  // One after the other, the assistant before the documents. Asking for services() here also
  // brings up a domain that has not been used yet.
  async function stopProject(projectId: string) {
    for (const domain of [assistant, sources]) await (await domain.services()).stopProject(projectId);
  }
  async function resumeWork() {
    (await sources.services()).resumeWork();
    (await assistant.services()).analysis.sweep();
  }
  join({ commands: [projectCommands({ core, stopProject, resumeWork })] });

  // Made before the exam export, the slides and the decks, which all take assets or registry from
  // here.
  const { assets, registry } = join(composeExports({ core }));
  join(composeExamExport({ core, assets, registry, examServices: exams.services }));

  join(composeResearch({ core, retrieval, sourceServices: sources.services }));

  const lessons = join(composeLessons(artifactNeeds));

  const { checker, templates } = join(composeSlides({ core, assets }));

  const deckNeeds = { assets, registry, checker, templates, docs: inputs.deckDocs, signOutState, retrieval };
  const decks = join(
    composeDecks({
      ...artifactNeeds,
      ...deckNeeds,
      assistantServices: assistant.services,
      lessonServices: lessons.services,
    }),
  );

  join({ commands: [onboardingCommands({ onboarding: OnboardingService({ core, standards }) })] });

  const { installOnQuit } = join(composeUpdates({ core }));

  // The command tables are collected once, at this point. A domain that joined later would start
  // and stop, but its commands would be missing from the handlers.
  return {
    core,
    handlers: recordQuickStartSteps(mergeHandlerTables(domains.flatMap((domain) => domain.commands ?? [])), quickStart),
    start() {
      for (const domain of domains) domain.start?.();
    },
    async stop(lastCommands?: Promise<unknown>) {
      // First of all, so that nothing waits for an answer of the backend.
      client.close();
      // Commands that still run may use the services, so they settle before the first domain
      // stops. Without an argument there is nothing to wait for.
      await lastCommands;
      // Backwards and one at a time: each domain ends while those it was built on still work.
      for (const domain of domains.toReversed()) await domain.stop?.();
    },
    /** After the stop, with no limit of its time: it needs none of the services. */
    installOnQuit,
  };
}
export type ComposedApp = ReturnType<typeof composeApp>;
