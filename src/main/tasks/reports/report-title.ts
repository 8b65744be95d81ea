import { isDefaultTitle } from '../../../shared/tasks/states.ts'
import type { BackgroundTask } from '../../../shared/tasks/task.ts'

const OWN_TITLE_MAX = 90
const TITLE_MAX = 80
/** The first sentence, or what stands before the orders about the form of the result. */
const FIRST_PART = /[.?!](?=\s)| and report\b| Plan:/i
const LONG_PATH = /(?<!\S)([~/]\S*\/\S*\/\S*)(?=\s|$)/g

const lastSegments = (path: string): string => path.replace(/\/$/, '').split('/').slice(-2).join('/')

/** Names a task's report and its row in the project's plan. */
export function reportTitle({ title, goal }: Pick<BackgroundTask, 'title' | 'goal'>): string {
  const own = title.trim().slice(0, OWN_TITLE_MAX)
  if (own && !isDefaultTitle(own)) return own
  const text = goal
    .slice(0, FIRST_PART.exec(goal)?.index)
    .replace(/\s*\([^)]*\)/g, '')
    .replace(LONG_PATH, lastSegments)
    .replace(/[.?!]+$/, '')
    .trim()
  if (text.length <= TITLE_MAX) return text || own || 'Report'
  return `${text.slice(0, TITLE_MAX).replace(/\s\S*$/, '')}...`
}
