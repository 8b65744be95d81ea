import { wrapUntrusted } from '../../../shared/safety/untrusted.ts'
import type { ConflictFile } from '../../../shared/tasks/task.ts'
import { TASK_VERSIONS_REF } from '../contract/project-copies.ts'

const NOT_APPLIED =
  "Your changes are not in the user's project yet, because they have changed the same lines there meanwhile."
const MERGED = `Your copy has the user's version of these files now, except where noted, with your changes in it. Where both of you changed a line, it has theirs: bring your change in again there, unless the user wants theirs alone. Long versions are cut off below: \`git show "${TASK_VERSIONS_REF}:./PATH"\` prints the whole file as you had it. A file that is noted as only yours can't be applied under its name: save your version under another one, and take back what you did to the file itself.`

/** It holds text of the user's project, and none of their words. */
export const isConflictNote = (text: string): boolean => text.startsWith(NOT_APPLIED)

/** What a worker is told that goes on after a clash. `taken` names the files of which its copy has the user's version now. */
export function conflictNote(files: readonly ConflictFile[], taken: readonly string[]): string {
  const versions = files.map(({ path, yours, task }) =>
    [
      taken.includes(path) ? path : `${path} (your copy still has only your version)`,
      "The user's version:",
      yours,
      'Your version:',
      task,
    ].join('\n'),
  )
  return `${NOT_APPLIED} ${MERGED}\n${wrapUntrusted('project', versions.join('\n\n'))}`
}
