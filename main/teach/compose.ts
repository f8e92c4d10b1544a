/** How lesson plans, and what they share with decks, join the application. */
import type { JobNeeds } from "../artifact/jobs.ts";
import type { ArtifactContext } from "../artifact/versions.ts";
import { teachCommands, teachJobCommands } from "./commands.ts";
import { LessonJobs } from "./lesson/jobs.ts";
import { LessonService } from "./lesson/service.ts";

export function composeLessons(needs: ArtifactContext & JobNeeds) {
  const lessons = LessonService(needs);
  const lessonJobs = LessonJobs({ ...needs, lessons });
  return {
    lessons,
    lessonJobs,
    commands: [teachCommands({ ...needs, lessons }), teachJobCommands({ ...needs, lessonJobs })],
  };
}
