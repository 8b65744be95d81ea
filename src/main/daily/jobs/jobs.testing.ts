/*
 * Runs a real JobStore, with its commands and asks, against background tasks that exist only in an
 * array. Starting a job adds a running task, which stays so until the test calls `end`, and that
 * hands the store the new task list. What the store sends out collects in arrays the test can
 * read.
 */
import { join } from 'node:path'
import { onTestFinished, vi } from 'vitest'
import { tempFolder } from '../../../../tests/temp-folder.testing.ts'
import type { BackgroundTaskStartInput } from '../../../shared/tasks/start-input.ts'
import type { BackgroundTask } from '../../../shared/tasks/task.ts'
import { taskRecord } from '../../tasks/records/task.testing.ts'
import { createJobAsks } from './job-asks.ts'
import { createJobCommands } from './job-commands.ts'
import type { JobNotice } from './job-notice.ts'
import { JobStore } from './job-store.ts'

/** The user's jobs in a temporary home folder. The test plays the background tasks. */
export function openJobs(homeFolder = tempFolder(), prepare?: (store: JobStore) => void) {
  // Any path with "Diary" in it counts as blocked, for the store and the commands alike.
  const isBlocked = (path: string) => path.includes('Diary')
  const storagePath = join(homeFolder, 'jobs.json')
  const tasks: BackgroundTask[] = []
  const inputs: BackgroundTaskStartInput[] = []
  const notices: JobNotice[] = []
  const dismissed: string[] = []
  const control = vi.fn(async () => ({}))
  const eraseResults = vi.fn(async (_jobId: string) => {})
  // Read anew at each call, so a test can change these midway. A non-empty `refusal` makes starts
  // throw before anything is recorded.
  const world = { refusal: '', isPlaying: false, isWorking: false }
  const store = new JobStore({
    storagePath,
    homeFolder,
    isBlocked,
    notify: (notice) => void notices.push(notice),
    tasks: {
      async start(input) {
        if (world.refusal) throw new Error(world.refusal)
        inputs.push(input)
        const task = taskRecord(`task-${inputs.length}`, { status: 'running', job: input.job })
        tasks.push(task)
        // A copy, so that the store can't see `end` change the task before `onTasks` tells it.
        return structuredClone(task)
      },
      list: () => structuredClone(tasks),
      control: control as never,
      cancel: () => true,
      dismiss: (id) => dismissed.push(id) > 0,
    },
  })
  // Comes before `load`, for tests that need something in place by then.
  prepare?.(store)
  store.load()
  onTestFinished(() => store.dispose())
  const command = createJobCommands(store, { homeFolder, isBlocked, eraseResults })
  const ask = createJobAsks({
    store,
    command,
    isPlaying: async () => world.isPlaying,
    isWorking: () => world.isWorking,
  })
  return {
    homeFolder,
    storagePath,
    tasks,
    inputs,
    notices,
    dismissed,
    control,
    eraseResults,
    world,
    store,
    command,
    ask,
    /** Ends the latest task. */
    end(fields: Partial<BackgroundTask> = {}): void {
      // `fields` comes last and so wins over the defaults. Throws if no task was started.
      Object.assign(tasks.at(-1)!, { status: 'completed', summary: 'You have 3 unread emails.' }, fields)
      store.onTasks(structuredClone(tasks))
    },
    job: () => store.list()[0]!,
    say: async (text: string) => (await ask(text)).line,
  }
}
