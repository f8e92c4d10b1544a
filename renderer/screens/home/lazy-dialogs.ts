/** Dialogs that the first screen can open. They are large, and read only when it does. */
import { lazyScreen } from "../../shell/lazy-screen.tsx";

export const CreateExamDialog = lazyScreen(async () => (await import("../exam/CreateExamDialog.tsx")).CreateExamDialog);
export const NewTeachDialog = lazyScreen(async () => (await import("../../teach/NewTeachDialog.tsx")).NewTeachDialog);
export const QuickStartJob = lazyScreen(
  async () => (await import("../../assistant/cards/QuickStartJob.tsx")).QuickStartJob,
);
