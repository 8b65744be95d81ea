import { isUtf8 } from 'node:buffer'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { ConflictFile } from '../../../../shared/tasks/task.ts'
import type { FilePatch } from '../patch/read-patch.ts'

const FILES_MAX = 20
const TEXT_MAX = 4000
const BINARY = '(not a text file)'

const textOf = (lines: readonly string[]): string => {
  const bytes = Buffer.from(lines.join('\n'), 'latin1')
  return bytes.toString(isUtf8(bytes) ? 'utf8' : 'latin1')
}

/** The lines of the project in the places that the task changed. */
async function yoursOf(project: string, { path, previousPath, isBinary, hunks }: FilePatch): Promise<string> {
  const file = await readFile(join(project, previousPath ?? path)).catch(() => null)
  if (!file) return '(the file is gone or renamed)'
  if (isBinary) return BINARY
  const lines = file.toString('latin1').split('\n')
  return hunks
    .map(({ start, count }) => {
      const from = Math.max(1, start) - 1
      return textOf(lines.slice(from, from + Math.max(1, count)))
    })
    .join('\n...\n')
}

const taskOf = ({ isBinary, hunks }: FilePatch): string =>
  isBinary
    ? BINARY
    : hunks.map(({ added }) => (added.length > 0 ? textOf(added) : '(lines removed)')).join('\n...\n')

/** Both versions of the changed lines, for the files that clash. */
export const conflictsIn = (project: string, files: readonly FilePatch[]): Promise<ConflictFile[]> =>
  Promise.all(
    files.slice(0, FILES_MAX).map(async (file) => ({
      path: file.path,
      yours: (await yoursOf(project, file)).slice(0, TEXT_MAX),
      task: taskOf(file).slice(0, TEXT_MAX),
    })),
  )
