/**
 * The refusals of the store. Whatever else it throws comes from the database or the file system and passes unchanged.
 * The messages are for logs, never for the teacher.
 */

export abstract class StoreError extends Error {
  /**
   * Lets callers tell refusals apart without reading messages. Being abstract, it makes the
   * compiler demand a code from every concrete subclass.
   */
  abstract readonly code: string;

  /**
   * `options` carries a cause; of the classes below, only MigrationFailedError passes one.
   */
  constructor(message: string, options?: ErrorOptions) {
    super(message, options);
    // `new.target` is the class that was called with `new`, so each subclass shows its own name in
    // logs without setting it.
    this.name = new.target.name;
  }
}

export class InvalidInputError extends StoreError {
  readonly code = "invalid_input";
  /** Every bad field, in the order in which they were tested. */
  readonly fields: readonly string[];

  /**
   * The names are joined in the given order: ["ext", "content"] reads "invalid input: ext,
   * content".
   */
  constructor(fields: readonly string[]) {
    super(`invalid input: ${fields.join(", ")}`);
    this.fields = fields;
  }
}

/**
 * addFileRef answers an unknown project with this one; insertResearchReport does not, and lets the
 * foreign key fail instead.
 */
export class ProjectNotFoundError extends StoreError {
  readonly code = "project_not_found";
  readonly projectId: string;

  constructor(projectId: string) {
    super(`project ${projectId} not found`);
    this.projectId = projectId;
  }
}

export class ProjectArchivedError extends StoreError {
  readonly code = "project_archived";
  readonly projectId: string;

  constructor(projectId: string) {
    super(`project ${projectId} is archived`);
    this.projectId = projectId;
  }
}

export class ProjectAiOffError extends StoreError {
  readonly code = "project_ai_off";
  readonly projectId: string;

  constructor(projectId: string) {
    super(`project ${projectId} has AI turned off`);
    this.projectId = projectId;
  }
}

export class JobsRunningError extends StoreError {
  readonly code = "jobs_running";
  readonly activeJobs: number;

  /**
   * One number for queued and running jobs together: 2 reads "2 jobs are queued or running".
   */
  constructor(activeJobs: number) {
    super(`${activeJobs} jobs are queued or running`);
    this.activeJobs = activeJobs;
  }
}

export class JobNotFoundError extends StoreError {
  readonly code = "job_not_found";
  readonly jobId: string;

  constructor(jobId: string) {
    super(`job ${jobId} not found`);
    this.jobId = jobId;
  }
}

export class JobFinishedError extends StoreError {
  readonly code = "job_finished";
  readonly jobId: string;
  /**
   * A plain string that goes into the message as it is: "done" reads "job j1 is already done".
   */
  readonly status: string;

  constructor(jobId: string, status: string) {
    super(`job ${jobId} is already ${status}`);
    this.jobId = jobId;
    this.status = status;
  }
}

/**
 * The opposite of StoreNotOpenError: here a handle is still open, there none is.
 */
export class StoreOpenError extends StoreError {
  readonly code = "store_open";
  readonly storeDir: string;

  constructor(storeDir: string) {
    super(`store ${storeDir} has an open handle`);
    this.storeDir = storeDir;
  }
}

export class StoreNotOpenError extends StoreError {
  readonly code = "store_not_open";
  readonly storeDir: string;

  constructor(storeDir: string) {
    super(`store ${storeDir} is not open`);
    this.storeDir = storeDir;
  }
}

export class StoreNewerError extends StoreError {
  readonly code = "store_newer";
  readonly storeSchema: number;
  readonly appSchema: number;

  /**
   * Both versions are numbers, so the compiler does not notice a swap. The store's comes first:
   * (7, 5) reads "store schema version 7 is newer than the app's 5".
   */
  constructor(storeSchema: number, appSchema: number) {
    super(`store schema version ${storeSchema} is newer than the app's ${appSchema}`);
    this.storeSchema = storeSchema;
    this.appSchema = appSchema;
  }
}

/**
 * Carries both folders, because the work is in `previousDir` while `storeDir` is the one that is
 * missing.
 */
export class RestorePendingError extends StoreError {
  readonly code = "restore_pending";
  readonly storeDir: string;
  readonly previousDir: string;

  constructor(storeDir: string, previousDir: string) {
    super(`store ${storeDir} is missing and ${previousDir} holds the store of an interrupted restore`);
    this.storeDir = storeDir;
    this.previousDir = previousDir;
  }
}

/**
 * Differs from RestorePendingError in that no other folder is named: the store's own folder shows
 * that work was done, but has no database.
 */
export class StoreMissingError extends StoreError {
  readonly code = "store_missing";
  readonly storeDir: string;

  constructor(storeDir: string) {
    super(`store ${storeDir} holds traces of work but no database`);
    this.storeDir = storeDir;
  }
}

/**
 * diskFailure tests for this class before it looks at any code, and answers "damaged".
 */
export class StoreDamagedError extends StoreError {
  readonly code = "store_damaged";
  readonly storeDir: string;

  constructor(storeDir: string) {
    super(`the database or the journal of store ${storeDir} is damaged`);
    this.storeDir = storeDir;
  }
}

export class MigrationFailedError extends StoreError {
  readonly code = "migration_failed";
  readonly file: string;

  /**
   * The cause must be kept, since diskFailure follows it. A migration that failed with SQLite's
   * code 13 has no errcode of its own, so the search goes on to the cause and answers "full".
   */
  constructor(file: string, cause: unknown) {
    super(`migration ${file} failed`, { cause });
    this.file = file;
  }
}

/**
 * Also thrown for a hash that the store has never held, not only for a file that has vanished from
 * the disk.
 */
export class FileMissingError extends StoreError {
  readonly code = "file_missing";
  readonly sha256: string;

  constructor(sha256: string) {
    super(`file ${sha256} is missing from the store`);
    this.sha256 = sha256;
  }
}

/**
 * Kept apart from FileMissingError because putFile treats them differently: it writes a missing
 * file anew but refuses to replace a changed one.
 */
export class FileCorruptError extends StoreError {
  readonly code = "file_corrupt";
  readonly sha256: string;

  constructor(sha256: string) {
    super(`file ${sha256} does not match its hash`);
    this.sha256 = sha256;
  }
}

export class InTransactionError extends StoreError {
  readonly code = "in_transaction";
  readonly operation: string;

  /**
   * `operation` opens the message, so it should read as the name of what was refused.
   */
  constructor(operation: string) {
    super(`${operation} must not run inside a transaction`);
    this.operation = operation;
  }
}

export class ArtifactNotFoundError extends StoreError {
  readonly code = "artifact_not_found";
  readonly artifactId: string;

  constructor(artifactId: string) {
    super(`artifact ${artifactId} not found`);
    this.artifactId = artifactId;
  }
}

export class VersionNotFoundError extends StoreError {
  readonly code = "version_not_found";
  readonly versionId: string;

  constructor(versionId: string) {
    super(`version ${versionId} not found`);
    this.versionId = versionId;
  }
}

/**
 * Holds only the id; a caller that needs more about the version has to read it.
 */
export class VersionApprovedError extends StoreError {
  readonly code = "version_approved";
  readonly versionId: string;

  constructor(versionId: string) {
    super(`version ${versionId} is approved`);
    this.versionId = versionId;
  }
}

export class StaleRevisionError extends StoreError {
  readonly code = "stale_revision";
  readonly versionId: string;
  /** The revision that the caller named. */
  readonly expected: number;
  /** The revision that is stored. */
  readonly actual: number;

  /**
   * The arguments come in the other order than in the message: ("v1", 3, 5) reads "version v1 is
   * at revision 5, not 3".
   */
  constructor(versionId: string, expected: number, actual: number) {
    super(`version ${versionId} is at revision ${actual}, not ${expected}`);
    this.versionId = versionId;
    this.expected = expected;
    this.actual = actual;
  }
}
