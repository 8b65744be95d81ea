import { basename } from 'node:path'
import { DRAFT_FILE } from '../contract/project-copies.ts'
import { isInside } from '../is-inside.ts'
import { tasksFolder } from '../work-folder.ts'

/** Whether the path names a finished draft that a task has left for Jarn to paste. */
export const isTaskDraft = (userData: string, path: string): boolean =>
  basename(path) === DRAFT_FILE && isInside(tasksFolder(userData), path)
