/** How lesson plans, and what they share with decks, join the application. */
import { TEACH_COMMANDS, TEACH_JOB_COMMANDS } from "#core/teach/commands.ts";
import type { JobNeeds } from "../artifact/jobs.ts";
import type { ArtifactContext } from "../artifact/versions.ts";
import { onDemand } from "../host/on-demand.ts";

export const composeLessons = (needs: ArtifactContext & JobNeeds) =>
  onDemand({ ...TEACH_COMMANDS, ...TEACH_JOB_COMMANDS }, async () => {
    const { LessonService } = await import("./lesson/service.ts");
    const { LessonJobs } = await import("./lesson/jobs.ts");
    const { teachCommands, teachJobCommands } = await import("./commands.ts");
    const lessons = LessonService(needs);
    const lessonJobs = LessonJobs({ ...needs, lessons });
    const handlers = { ...teachCommands({ ...needs, lessons }), ...teachJobCommands({ ...needs, lessonJobs }) };
    return { lessons, lessonJobs, handlers };
  });
