import type { Answers } from '../../../../src/platform/chromium/peer.ts'
import type { WatcherCalls } from '../../../../src/platform/chromium/protocol.ts'
import type { Glance } from '../glance.ts'
import { startSession } from './session.ts'

const ALIVE_MS = 1000
/** After an action or a change, the screen is read this often for `BUSY_FOR_MS`. */
const BUSY_GAP_MS = 40
const BUSY_FOR_MS = 1200
const IDLE_GAP_MS = 1000
const REFUSED_EXIT_CODE = 3

interface ScreenWatcher {
  /** Receives each reading and when it began. `pending` means that something has happened since. */
  looked(glance: Glance, at: number, pending: boolean): void
  refused(reason: string): void
  alive?(): void
  /** Something has happened that may change the screen. */
  stirred?(): void
  personActed?(at: number): void
}

/** Reads the screen again and again: at once after any action, and slowly while nothing happens. */
export async function watchScreen(word: string, args: string[], watcher: ScreenWatcher) {
  let wanted = false
  let busyUntil = 0
  let wake = () => {}

  function lookNow(): void {
    wanted = true
    wake()
  }

  function stir(): void {
    if (!wanted) watcher.stirred?.()
    busyUntil = Date.now() + BUSY_FOR_MS
    lookNow()
  }

  const session = await startSession(word, args)
  Object.assign(session.listeners, {
    appCameForward: stir,
    jarnActed: stir,
    personActed({ at }) {
      watcher.personActed?.(at)
      stir()
    },
  } satisfies Partial<Answers<WatcherCalls>>)

  async function keepLooking(): Promise<never> {
    let before = ''
    for (;;) {
      wanted = false
      const at = Date.now()
      const reply = await session.run(['eyes_glance', ...args])
      const { error } = reply as { error?: string }
      if (error?.endsWith('-denied')) {
        watcher.refused(error)
        await new Promise(() => process.stdout.write('', () => process.exit(REFUSED_EXIT_CODE)))
      }
      // A read fails while a page is being replaced; the next one follows soon.
      if (!error) watcher.looked(reply as Glance, at, wanted)
      const now = JSON.stringify(reply)
      if (now !== before) busyUntil = Date.now() + BUSY_FOR_MS
      before = now
      if (wanted) continue
      await new Promise<void>((resolve) => {
        wake = resolve
        setTimeout(resolve, Date.now() < busyUntil ? BUSY_GAP_MS : IDLE_GAP_MS)
      })
    }
  }

  session.mac.tell('watchMac')
  if (watcher.alive) setInterval(watcher.alive, ALIVE_MS)
  keepLooking().catch(() => process.exit(1))
  return { session, lookNow }
}
