import { nameWords } from '../../../../shared/ranking/words.ts'
import { taskCheckInLine } from '../../../../shared/speech/tasks/check-in.ts'
import { awaitsPaste, isFinished } from '../../../../shared/tasks/states.ts'
import type { BackgroundTask } from '../../../../shared/tasks/task.ts'

const RECENT_MS = 60 * 60_000
const SHOWN_MAX = 10
const FILLERS = new Set('the my one with about for of on worker task job work'.split(' '))

const tellingWords = (text: string) => nameWords(text).filter((word) => !FILLERS.has(word))

const isOpen = (task: BackgroundTask) => !isFinished(task)

/** The work whose title or project has all words of the name. A whole title means no longer one that begins alike. */
function workCalled(name: string, tasks: readonly BackgroundTask[]): BackgroundTask[] {
  const words = tellingWords(name)
  const called = tasks.filter(({ title, projectName }) => {
    const own = tellingWords(`${title} ${projectName}`)
    return words.every((word) => own.includes(word))
  })
  const whole = called.filter(({ title }) => tellingWords(title).every((word) => words.includes(word)))
  return whole.length > 0 ? whole : called
}

export const openWorkCalled = (name: string, tasks: readonly BackgroundTask[]): BackgroundTask[] =>
  workCalled(name, tasks.filter(isOpen))

/** The finished work of this name whose result still waits to be pasted. */
export const unpastedWorkCalled = (name: string, tasks: readonly BackgroundTask[]): BackgroundTask[] =>
  workCalled(name, tasks.filter(awaitsPaste))

/** Tells how each open work goes, and how those of the last hour ended, the latest first. Empty when there are none. */
export function workStatus(tasks: readonly BackgroundTask[], now: number): string {
  const ended = tasks
    .filter((task) => isFinished(task) && now - Date.parse(task.updatedAt) < RECENT_MS)
    .toSorted((a, b) => b.updatedAt.localeCompare(a.updatedAt))
  return [...tasks.filter(isOpen), ...ended]
    .slice(0, SHOWN_MAX)
    .map((task) => {
      const place = task.projectName ? `In ${task.projectName}: ` : ''
      return `- ${place}${taskCheckInLine(task, { others: 0 })}`
    })
    .join('\n')
}
