import type { OperatingSystem } from '../../../platform/operating-system.ts'
import { unrefTimer } from '../../../shared/util/unref-timer.ts'

const OPEN_TIMEOUT_MS = 10_000
const QUIT_TIMEOUT_MS = 5000
const WATCH_MS = 1500
const ERROR_CHARS = 120

interface HiddenAppsDeps {
  os: Pick<OperatingSystem, 'run'>
  /** Whether the application is in front or has a visible window. */
  isSeen(app: string): Promise<boolean>
}

export type HiddenApps = ReturnType<typeof createHiddenApps>

/** Starts applications that stay hidden, and quits those that the user never brought up. */
export function createHiddenApps({ os, isSeen }: HiddenAppsDeps) {
  /** The user has brought up these. */
  const takenOver = new Set<string>()
  const watches = new Map<string, NodeJS.Timeout>()

  function stopWatch(app: string): void {
    clearInterval(watches.get(app))
    watches.delete(app)
  }

  async function look(app: string, onTaken?: () => void): Promise<void> {
    if (!(await isSeen(app).catch(() => false)) || !watches.has(app)) return
    takenOver.add(app)
    stopWatch(app)
    onTaken?.()
  }

  return {
    /** `onTaken` is called when the user brings the application up. */
    async start(app: string, args: readonly string[] = [], onTaken?: () => void): Promise<void> {
      const options = args.length > 0 ? ['--args', ...args] : []
      const { code, stderr } = await os.run('/usr/bin/open', ['-g', '-j', '-a', app, ...options], {
        timeoutMs: OPEN_TIMEOUT_MS,
      })
      if (code !== 0) throw new Error(`${app} did not launch (${stderr.trim().slice(0, ERROR_CHARS)})`)
      if (watches.has(app)) return
      takenOver.delete(app)
      const timer = setInterval(() => void look(app, onTaken), WATCH_MS)
      unrefTimer(timer)
      watches.set(app, timer)
    },

    /** Call when Jarn needs the application no longer. It stays open once the user has brought it up. */
    async quitUnlessTaken(app: string, quit = quitByScript): Promise<boolean> {
      stopWatch(app)
      // What can't be told counts as the user's.
      const isTaken = takenOver.delete(app) || (await isSeen(app).catch(() => true))
      if (!isTaken) await quit(app)
      return !isTaken
    },

    /** The application is the user's from now on. */
    leave(app: string): void {
      stopWatch(app)
      takenOver.delete(app)
    },
  }

  async function quitByScript(app: string): Promise<void> {
    const name = `application "${app.replace(/["\\]/g, '')}"`
    // A browser that has ended meanwhile would be started to be quit.
    const script = `if ${name} is running then tell ${name} to quit`
    await os.run('/usr/bin/osascript', ['-e', script], { timeoutMs: QUIT_TIMEOUT_MS }).catch(() => {})
  }
}
