import { startLooks } from '../../../../src/helper/program/looks.ts'
import type { Glance } from '../glance.ts'
import type { PracticeSession } from './session.ts'

/** The Mac's apps share the readings, so that there is no need to spare them. */
const NO_REST = 0

interface GlanceEvents {
  /** Receives each reading with the one before it. */
  read(now: Glance, before: Glance | undefined): void
  refused(reason: string): void
}

/** Reads the screen again and again: at once after any action, and ever more rarely while it stays the same. */
export function startGlances(
  { run, mac, listeners }: Pick<PracticeSession, 'run' | 'mac' | 'listeners'>,
  withoutPid: number,
  events: GlanceEvents,
): void {
  let before: Glance | undefined
  const looks = startLooks(async () => {
    const reply = await run(['screen_glance', `--exclude-pid=${withoutPid}`])
    const { error } = reply as { error?: string }
    if (error?.endsWith('-denied')) events.refused(error)
    // A read fails while a page is being replaced; the next one follows soon.
    if (error) return true
    const now = reply as Glance
    const hasChanged = JSON.stringify(now) !== JSON.stringify(before)
    events.read(now, before)
    before = now
    return hasChanged
  }, NO_REST)
  listeners.screenMayChange = looks.lookNow
  mac.tell('watchMac')
}
