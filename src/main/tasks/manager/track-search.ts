import { randomUUID } from 'node:crypto'
import { isFinished } from '../../../shared/tasks/states.ts'
import type { BackgroundTask, TaskSearch } from '../../../shared/tasks/task.ts'
import { messageOf } from '../../../shared/util/message-of.ts'

export const SEARCHES_MAX = 12
const TITLE_MAX = 240
/** One result in what the model is given: its number and title, then its address. */
const RESULT = /^\[\d+\] (.*)\nURL: (\S+)$/gm

/** Shows a search of the web on the task's record while it runs, and then its results. */
export async function trackSearch(
  task: BackgroundTask,
  query: string,
  changed: () => void,
  run: () => Promise<string>,
): Promise<string> {
  const search: TaskSearch = {
    id: randomUUID(),
    query,
    engine: 'Jarn',
    sourceUrl: '',
    status: 'searching',
    startedAt: new Date().toISOString(),
    results: [],
  }
  const end = (status: TaskSearch['status'], more: Partial<TaskSearch>) => {
    Object.assign(search, { status, completedAt: new Date().toISOString(), ...more })
    changed()
  }
  task.searches = [...(task.searches ?? []), search].slice(-SEARCHES_MAX)
  changed()
  try {
    const text = await run()
    const results = [...text.matchAll(RESULT)].map(([, title = '', url = '']) => ({
      title: title.slice(0, TITLE_MAX) || url,
      url,
    }))
    end('completed', { results })
    return text
  } catch (error) {
    end('failed', { error: messageOf(error) })
    throw error
  }
}

const NOT_READ = 'The task stopped before search results were read.'
const WHY: Partial<Record<BackgroundTask['status'], string>> = {
  paused: 'Search paused before its results were read.',
  waiting_for_input: 'Search paused before its results were read.',
  canceled: 'Search canceled.',
}

/** A search cannot go on once its task has stopped. */
export function settleBackgroundSearches(task: BackgroundTask): void {
  for (const search of task.searches ?? [])
    if (search.status === 'searching')
      Object.assign(search, {
        status: isFinished(task) && task.status !== 'canceled' ? 'failed' : 'canceled',
        completedAt: new Date().toISOString(),
        error: WHY[task.status] ?? NOT_READ,
      })
}
