import { basename, extname } from 'node:path'
import { DELEGATE_DRAFT_FILE } from './contract/project-copies.ts'
import { isInside } from './is-inside.ts'
import { reportsFolder, tasksFolder } from './work-folder.ts'

/** Whether the path names a text that a task has left for Jarn to read: a report, or a finished draft to paste. */
export const isTaskText = (userData: string, path: string): boolean =>
  (basename(path) === DELEGATE_DRAFT_FILE && isInside(tasksFolder(userData), path)) ||
  (extname(path) === '.md' && isInside(reportsFolder(userData), path))
