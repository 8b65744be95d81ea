import { text } from 'node:stream/consumers'
import type { Session } from '../session.ts'
import { control } from './control.ts'
import { daemon } from './daemon.ts'
import { eyes } from './eyes/eyes.ts'
import { focusGuard } from './focus-guard.ts'
import { observeServer } from './observe-server.ts'
import { pttMonitor } from './ptt-monitor.ts'
import { serve } from './serve.ts'
import { watch } from './watch.ts'
import { watchBounds } from './watch-bounds.ts'
import { watchClicks } from './watch-clicks.ts'
import { watchDisplay } from './watch-display.ts'

export type Mode = (session: Session, args: readonly string[]) => Promise<void>

/** The modes that keep running, by their words. */
export const MODES: Record<string, Mode> = {
  daemon,
  serve,
  control,
  eyes,
  'focus-guard': focusGuard,
  'observe-server': observeServer,
  'ptt-monitor': pttMonitor,
  watch: (session, args) => (session.followDisplay ? watchDisplay : watch)(session, args),
  watchbounds: async (session) => watchBounds(session, await text(process.stdin)),
  watchclicks: watchClicks,
}
