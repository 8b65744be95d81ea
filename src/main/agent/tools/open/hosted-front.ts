import { compactKey, namesSameApp } from '../../names/similarity.ts'
import type { FrontWindow } from './deps.ts'

const HOST_POLL_MS = 200
const HOST_WAIT_MS = 2000

/**
 * After a launch on Windows: the new window of a program with another name, if there is one. Terminals host console
 * programs, and the Start menu has names of its own.
 */
export async function hostedFront(
  name: string,
  before: FrontWindow | null,
  read: () => Promise<FrontWindow | null>,
  sleep: (ms: number) => Promise<unknown>,
): Promise<{ app: string; title: string } | null> {
  if (!before?.windows.length) return null
  let previous: string | undefined
  for (let waitedMs = 0; waitedMs <= HOST_WAIT_MS; waitedMs += HOST_POLL_MS) {
    if (waitedMs > 0) await sleep(HOST_POLL_MS)
    const front = await read().catch(() => null)
    if (!front?.window) continue
    const { app, title, window } = front
    if (namesSameApp(app, name)) return null
    const isNew = !before.windows.includes(window)
    if (isNew && compactKey(title).includes(compactKey(name))) return { app, title }
    if (window === previous) return isNew ? { app, title } : null
    previous = window
  }
  return null
}
