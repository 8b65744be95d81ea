/*
 * Opens the last web page of each newly completed hand-off in the user's browser. A task list
 * comes in, due tasks are marked as handled, and their page address is looked up and checked. If
 * the user is free the page opens at once; otherwise a timer per task asks again until the user is
 * free or the time limit has passed. Tasks known at the start must be seeded before the first
 * list, or their pages would open too.
 */
import type { OperatingSystem } from '../../../platform/operating-system.ts'
import type { BackgroundTask } from '../../../shared/tasks/task.ts'
import { messageOf } from '../../../shared/util/message-of.ts'
import { unrefTimer } from '../../../shared/util/unref-timer.ts'
import { shortId } from './deps.ts'
import { taskPipOpenableUrl } from './openable-url.ts'

const TASK_PIP_PAGE_POLL_MS = 5000
const TASK_PIP_PAGE_DEFER_MAX_MS = 10 * 60_000
const OPEN_TIMEOUT_MS = 8000
const MESSAGE_CHARS = 120

export interface FinalPagesDeps {
  /** The newest web page that a finished hand-off had open. Empty when there is none. */
  finalPageUrl(taskId: string): Promise<string>
  openInBrowser(url: string): Promise<unknown>
  userBusy(): Promise<boolean>
  now?(): number
}

const log = (line: string) => console.log(`[jarn-handoff] ${line}`)

/** Opens a page in the user's browser without bringing the browser to the front. */
export async function openUrlInUserBrowser(
  os: Pick<OperatingSystem, 'name' | 'run' | 'openAddress'>,
  raw: string,
): Promise<void> {
  const url = taskPipOpenableUrl(raw)
  if (!url) throw new Error('Only an http(s) page without credentials is opened.')
  if (os.name !== 'darwin') return os.openAddress(url)
  // The -g option leaves the browser in the background.
  const { code, stderr } = await os.run('/usr/bin/open', ['-g', url], { timeoutMs: OPEN_TIMEOUT_MS })
  if (code !== 0) throw new Error(stderr.trim() || `open ended with ${code}`)
}

/** Opens the last page of a finished hand-off in the user's browser, once the user is not busy. */
export function createFinalPages({ finalPageUrl, openInBrowser, userBusy, now = Date.now }: FinalPagesDeps) {
  // Ids stay here for good, so a task gets one attempt even if that fails.
  const handled = new Set<string>()
  const waiting = new Map<string, NodeJS.Timeout>()
  // A failed check counts as busy, so in doubt the user is not disturbed.
  const isBusy = () => userBusy().catch(() => true)
  const failed = (id: string, error: unknown) =>
    log(
      `could not open the page in the user's browser for ${shortId(id)}: ${messageOf(error).slice(0, MESSAGE_CHARS)}`,
    )

  async function openPage(id: string, url: string, after = ''): Promise<void> {
    await openInBrowser(url)
    log(`opened ${new URL(url).host} in the user's browser for ${shortId(id)}${after}`)
  }

  function drop(id: string): void {
    clearInterval(waiting.get(id))
    waiting.delete(id)
  }

  function defer(id: string, url: string): void {
    const since = now()
    const { host } = new URL(url)
    const most = Math.round(TASK_PIP_PAGE_DEFER_MAX_MS / 60_000)
    log(
      `the user is busy; ${host} waits to open in the user's browser for ${shortId(id)} (up to ${most} min)`,
    )
    // A check may outlast the 5 s between turns; the flag keeps a second one from running beside
    // it and opening the page twice.
    let isChecking = false
    async function check(): Promise<void> {
      if (isChecking) return
      isChecking = true
      const busy = await isBusy()
      isChecking = false
      // The wait may have been disposed of while the check was under way.
      if (!waiting.has(id)) return
      const waited = now() - since
      // Being free is tested before the limit, so a user who is free at the last check still gets
      // the page.
      if (!busy) {
        // The timer goes first, so a slow or failing opening is not repeated at the next turn.
        drop(id)
        await openPage(id, url, ` after waiting ${Math.round(waited / 1000)}s for the user`)
      } else if (waited >= TASK_PIP_PAGE_DEFER_MAX_MS) {
        drop(id)
        log(
          `dropped ${host} for ${shortId(id)}: the user was still busy after ${Math.round(waited / 60_000)} min; the Done card keeps the page`,
        )
      }
    }
    const timer = setInterval(() => void check().catch((error) => failed(id, error)), TASK_PIP_PAGE_POLL_MS)
    unrefTimer(timer)
    waiting.set(id, timer)
  }

  async function handle(id: string): Promise<void> {
    const url = taskPipOpenableUrl(await finalPageUrl(id))
    if (!url) log(`no web page to open in the user's browser for ${shortId(id)}`)
    else if (await isBusy()) defer(id, url)
    else await openPage(id, url)
  }

  return {
    seed(tasks: readonly BackgroundTask[]): void {
      for (const { id } of tasks) handled.add(id)
    },
    onTasks(tasks: readonly BackgroundTask[]): void {
      for (const { id, status, handoff, kind, crew, provider } of tasks) {
        const isDue =
          status === 'completed' && handoff && kind === 'agent-task' && !crew && provider === 'jarn'
        if (!isDue || handled.has(id)) continue
        // Marked before the asynchronous work, because the next list may arrive while it is still
        // running.
        handled.add(id)
        void handle(id).catch((error) => failed(id, error))
      }
    },
    dispose(): void {
      for (const id of waiting.keys()) drop(id)
    },
  }
}
