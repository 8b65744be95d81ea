import type { BackgroundTask } from '../../../shared/tasks/task.ts'
import { taskPipAvailable } from '../../../shared/tasks/task-view.ts'

const URL_CHARS = 4096
const LOOPBACK = /^(?:localhost|.+\.localhost|127(?:\.\d+){3}|0\.0\.0\.0|\[::1\])$/i
/** The triggers of tasks that run without the user. */
const UNATTENDED = ['job']

/** The address in its usual form; null for one that no browser should be handed, such as one with a password. */
export function taskPipOpenableUrl(raw: unknown): string | null {
  if (typeof raw !== 'string' || raw.length > URL_CHARS) return null
  const url = URL.parse(raw.trim())
  if (!url || !/^https?:$/.test(url.protocol) || url.username || url.password || !url.hostname) return null
  return url.href
}

/** Whether a task that the user has just asked for works on a page of the web. */
export function taskPipLooksOutside(task: BackgroundTask): boolean {
  if (!taskPipAvailable(task) || UNATTENDED.includes(task.trigger ?? '')) return false
  return (task.resources ?? []).some(({ kind, status, url }) => {
    const address = kind === 'browser' && status === 'running' && taskPipOpenableUrl(url)
    return Boolean(address) && !LOOPBACK.test(new URL(address as string).hostname)
  })
}
