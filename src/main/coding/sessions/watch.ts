import { type FSWatcher, watch } from 'node:fs'
import type { AgentSession } from '../../../shared/coding/live-work.ts'
import { createPoll, type IdleTime, slowerWhileAway } from '../../lifecycle/poll.ts'
import { isDir } from '../../storage/read-files.ts'

const DEBOUNCE_MS = 400
/** Silence also changes a session's state, and no file tells of that. */
const WORKING_POLL_MS = 5000
const QUIET_POLL_MS = 20_000
const AWAY_POLL_MS = 10 * 60_000
/** Where some folder cannot be watched. */
const BLIND_POLL_MS = 3000

interface WatchDeps {
  power: IdleTime
  /** The folders in which the agents write. */
  roots: readonly string[]
  scan(): Promise<AgentSession[]>
  onChange(sessions: AgentSession[]): void
}

/** Keeps the list of sessions current. One scan runs at a time, and a scan that fails leaves the list as it was. */
export function createSessionWatch({ power, roots, scan, onChange }: WatchDeps) {
  const watchers = new Map<string, FSWatcher>()
  let sessions: AgentSession[] = []
  let emitted = ''
  let running: Promise<AgentSession[]> | undefined
  let isStarted = false
  let isBlind = false
  let changeTimer: NodeJS.Timeout | undefined

  async function rescan(): Promise<AgentSession[]> {
    try {
      const found = await scan()
      const text = JSON.stringify(found)
      sessions = found
      if (isStarted && text !== emitted) {
        emitted = text
        onChange(found)
      }
    } catch (error) {
      console.warn('[jarn-desktop] the scan for coding-agent sessions failed:', error)
    }
    return sessions
  }

  /** Joins the scan that runs. */
  function refresh(): Promise<AgentSession[]> {
    running ??= rescan().finally(() => {
      running = undefined
    })
    return running
  }

  function noteChange(): void {
    clearTimeout(changeTimer)
    changeTimer = setTimeout(async () => {
      // The scan that runs may have read the file before its change.
      await running
      if (isStarted) await refresh()
    }, DEBOUNCE_MS).unref()
  }

  async function attach(root: string): Promise<boolean> {
    const exists = await isDir(root)
    const drop = () => {
      watchers.get(root)?.close()
      watchers.delete(root)
    }
    if (!exists) drop()
    if (!exists || watchers.has(root) || !isStarted) return true
    try {
      watchers.set(root, watch(root, { recursive: true, persistent: false }, noteChange).on('error', drop))
      return true
    } catch {
      return false
    }
  }

  async function poll(): Promise<void> {
    const watched = await Promise.all(roots.map(attach))
    isBlind = watched.includes(false)
    await refresh()
  }

  const quietPollMs = slowerWhileAway(power, QUIET_POLL_MS, AWAY_POLL_MS)
  function pollMs(): number {
    if (isBlind) return BLIND_POLL_MS
    return sessions.some(({ state }) => state === 'working') ? WORKING_POLL_MS : quietPollMs()
  }
  const polls = createPoll(pollMs, () => void poll())

  return {
    refresh,
    sessions: () => sessions,

    start(): void {
      isStarted = true
      void poll()
      polls.start()
    },

    stop(): void {
      isStarted = false
      polls.stop()
      clearTimeout(changeTimer)
      for (const watcher of watchers.values()) watcher.close()
      watchers.clear()
    },
  }
}
