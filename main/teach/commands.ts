import type { JobNeeds } from "../artifact/jobs.ts";
import type { ArtifactContext } from "../artifact/versions.ts";
import { wrapCommands } from "../host/command-host.ts";
import { createTeachArtifacts, listTeachArtifacts } from "./artifacts.ts";
import { estimateTeach } from "./estimate.ts";
import type { LessonJobs } from "./lesson/jobs.ts";
import type { LessonService } from "./lesson/service.ts";
import { teachWishBrief } from "./wish-brief.ts";

export const teachCommands = ({ lessons, ...needs }: ArtifactContext & JobNeeds & { lessons: LessonService }) =>
  wrapCommands({
    briefTeachWish: (wish) => teachWishBrief(needs, wish),
    createTeach({ kind, ...input }) {
      const { projectId, ids } = createTeachArtifacts(needs, { ...input, kinds: [kind], bundleId: null });
      return { projectId, artifactId: ids[kind] };
    },
    listTeach: ({ projectId }) => ({ rows: listTeachArtifacts(needs, projectId) }),
    getLesson: ({ artifactId, versionId }) => lessons.view(artifactId, versionId),
    saveLessonSetup: lessons.saveSetup,
    saveLessonBody: lessons.saveBody,
    ackLessonWarning: lessons.ack,
    approveLesson: lessons.approve,
  });

export const teachJobCommands = ({ lessonJobs, ...needs }: JobNeeds & { lessonJobs: LessonJobs }) =>
  wrapCommands({
    estimateTeachJob: (request) => estimateTeach(needs, request),
    startLessonJob: lessonJobs.start,
    cancelTeachJob: ({ jobId }) => ({ cancelled: needs.kit.cancel(jobId) }),
  });
