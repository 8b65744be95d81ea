import { isDeepStrictEqual } from 'node:util'
import { isFinished } from '../../../shared/tasks/states.ts'
import type { BackgroundTask, TaskResource } from '../../../shared/tasks/task.ts'
import { ellipsize } from '../../../shared/util/cut-text.ts'
import { boundedOutput } from '../records/step-output.ts'

const ENDED_MAX = 8
const TITLE_CHARS = 300
const OUTPUT_CHARS = 1000
/** Pages show that a process runs, but not what it prints, and each change sends them the whole list of tasks. */
const OUTPUT_PUBLISH_MS = 10_000

const withoutOutputs = (resources: readonly TaskResource[]) => resources.map(({ output, ...state }) => state)

/** Those that run, and the latest others. A worker may run hundreds of commands. */
function shown(all: readonly TaskResource[], redact: (text: string) => string): TaskResource[] {
  const ended = all.filter(({ status }) => status === 'stopped').slice(-ENDED_MAX)
  return all
    .filter((row) => row.status === 'running' || ended.includes(row))
    .map(({ output, title, ...row }) => ({
      ...row,
      title: ellipsize(redact(title), TITLE_CHARS),
      ...(output !== undefined && { output: boundedOutput(redact(output), OUTPUT_CHARS) }),
    }))
}

/** Returns what the task's record should list now, or undefined while there is no need to publish a change. */
export function newResources(
  task: Pick<BackgroundTask, 'resources' | 'status' | 'updatedAt'>,
  all: readonly TaskResource[],
  redact: (text: string) => string,
  now: number,
): TaskResource[] | undefined {
  const { resources = [], updatedAt } = task
  const next = shown(all, redact)
  // The end of an unused runtime is no news.
  if (isDeepStrictEqual(next, resources)) return undefined
  const isOnlyOutput = isDeepStrictEqual(withoutOutputs(next), withoutOutputs(resources))
  // Nobody reads what a server prints after its task has ended.
  const isEarly = isFinished(task) || now - Date.parse(updatedAt) < OUTPUT_PUBLISH_MS
  return isOnlyOutput && isEarly ? undefined : next
}
