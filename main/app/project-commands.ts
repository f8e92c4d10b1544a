import { CodedError } from "#core/base/coded-error.ts";
import { countActiveJobs } from "#data/ai/jobs.ts";
import { countArtifacts } from "#data/artifact/records.ts";
import { listAuditEntries } from "#data/base/audit.ts";
import { countProjectFiles, removeProject } from "#data/project-removal.ts";
import {
  countProjects,
  findProjectOrThrow,
  insertProject,
  queryProjects,
  queryRecentProjects,
  touchProjectOpened,
  updateProjectArchived,
} from "#data/projects/records.ts";
import { type AppCore, auditActor } from "../host/app-core.ts";
import { wrapCommands } from "../host/command-host.ts";

const ACTIVITY_MAX = 200;

interface ProjectNeeds {
  core: AppCore;
  /** Ends every piece of work in a project that is about to be deleted. */
  stopProject: (projectId: string) => Promise<void>;
  /** Takes that work up again when the project could not be deleted. */
  resumeWork: () => void;
}

export function projectCommands({ core, stopProject, resumeWork }: ProjectNeeds) {
  const db = () => core.store.db();

  return wrapCommands({
    listProjects: (filters) => ({ ...queryProjects(db(), filters), counts: countProjects(db()) }),
    listRecentProjects: ({ limit }) => ({ rows: queryRecentProjects(db(), limit) }),
    getProject: ({ id }) => {
      const project = findProjectOrThrow(db(), id);
      const { renderFiles, activeJobs } = countProjectFiles(db(), id);
      return { project, impact: { artifacts: countArtifacts(db(), id), exportFiles: renderFiles, activeJobs } };
    },
    createProject: (project) => {
      const created = insertProject(db(), project, auditActor(core, project.level));
      core.emit("projects");
      return created;
    },
    openProject: ({ id }) => {
      touchProjectOpened(db(), id, core.clock());
      core.emit("projects");
      return findProjectOrThrow(db(), id);
    },
    setProjectArchived: ({ id, archived }) => {
      const { level } = findProjectOrThrow(db(), id);
      if (archived && countActiveJobs(db(), id) > 0) throw new CodedError("JOB_RUNNING");
      const changed = updateProjectArchived(db(), id, archived, auditActor(core, level));
      if (changed) core.emit("projects");
      return { changed, project: findProjectOrThrow(db(), id) };
    },
    deleteProject: async ({ id, confirmName }) => {
      const { name, level } = findProjectOrThrow(db(), id);
      if (confirmName.normalize("NFC") !== name.normalize("NFC")) throw new CodedError("CONFIRMATION_MISMATCH");
      try {
        await stopProject(id);
        const { removedFiles } = removeProject(db(), id, auditActor(core, level));
        core.emit("projects");
        core.emit("conversation");
        return { removedFiles };
      } catch (error) {
        resumeWork();
        throw error;
      }
    },
    listProjectActivity: ({ id, actions }) => ({
      rows: listAuditEntries(db(), { projectId: id, actions, limit: ACTIVITY_MAX }).map(
        ({ id, at, action, result }) => ({ id, at, action, result }),
      ),
    }),
  });
}
