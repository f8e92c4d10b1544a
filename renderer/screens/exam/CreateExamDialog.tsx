/** Creates an exam in a project, or outside one in a new or an existing project. */
export const CreateExamDialog = (_: {
  projectId: string | null;
  onCreated: (exam: { projectId: string; artifactId: string }) => void;
  onCancel: () => void;
}) => null;
