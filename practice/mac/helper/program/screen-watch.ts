import type { Answers } from '../../../../src/platform/chromium/peer.ts'
import type { WatcherCalls } from '../../../../src/platform/chromium/protocol.ts'
import type { Glance } from '../glance.ts'
import { startSession } from './session.ts'

const ALIVE_MS = 1000
/** After an action or a change the screen is read soon, and then at gaps that double, since a reading is expensive. */
const SHORTEST_GAP_MS = 40
const LONGEST_GAP_MS = 1000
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

/** Reads the screen again and again: at once after any action, and ever more rarely while it stays the same. */
export async function watchScreen(word: string, args: string[], watcher: ScreenWatcher) {
  let wanted = false
  let gap = SHORTEST_GAP_MS
  let wake = () => {}

  function lookNow(): void {
    wanted = true
    wake()
  }

  function stir(): void {
    if (!wanted) watcher.stirred?.()
    gap = SHORTEST_GAP_MS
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
      if (now !== before) gap = SHORTEST_GAP_MS
      before = now
      if (wanted) continue
      await new Promise<void>((resolve) => {
        wake = resolve
        setTimeout(resolve, gap)
        gap = Math.min(2 * gap, LONGEST_GAP_MS)
      })
    }
  }

  session.mac.tell('watchMac')
  if (watcher.alive) setInterval(watcher.alive, ALIVE_MS)
  keepLooking().catch(() => process.exit(1))
  return { session, lookNow }
}
