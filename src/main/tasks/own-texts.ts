import { basename, extname } from 'node:path'
import { DELEGATE_DRAFT_FILE } from './contract/project-copies.ts'
import { isInside } from './is-inside.ts'

/** Whether the path names a text that a task has left for Jarn to read: a report, or a finished draft to paste. */
export const isTaskText = (folders: { tasks: string; reports: string }, path: string): boolean =>
  (basename(path) === DELEGATE_DRAFT_FILE && isInside(folders.tasks, path)) ||
  (extname(path) === '.md' && isInside(folders.reports, path))
