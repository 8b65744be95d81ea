import type { ConflictFile } from '../../../shared/tasks/task.ts'
import type { WorkspaceConflict } from '../contract/project-copies.ts'

/** The project was left as it was. The message is the user's line. */
export class NothingAppliedError extends Error {
  override readonly name = 'NothingAppliedError'
}

/** The user has written the same, or another task's change has brought it. */
export class ChangesThereError extends NothingAppliedError {
  constructor() {
    super('Not applied: your project has these changes already.')
  }
}

export const isNothingApplied = (error: unknown): boolean => error instanceof NothingAppliedError

/** The user changed the same lines. The project was left as it was. */
export class WorkspaceConflictError extends Error implements WorkspaceConflict {
  override readonly name = 'WorkspaceConflictError'
  readonly files: ConflictFile[]

  constructor(files: ConflictFile[]) {
    const versions = files.map(({ path, yours, task }) =>
      [path, 'Your version now:', yours, "The task's version:", task].join('\n'),
    )
    super(
      `Not applied: you changed the same lines while the task ran, in ${files.map(({ path }) => path).join(', ')}. Nothing in your project was changed.\n${versions.join('\n\n')}`,
    )
    this.files = files
  }
}
