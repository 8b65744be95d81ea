import type { HeadsUp } from '../../../shared/daily/meetings.ts'
import { meetingNoticeKey } from '../../../shared/daily/operations.ts'
import type { QuietState } from '../../../shared/ipc/audio.ts'
import type { ReadCalendar } from '../../connectors/local/calendar/read-calendar.ts'
import type { KeyValueStore } from '../../storage/key-value-store.ts'
import type { Handle } from '../ipc.ts'
import type { NotifyRequest } from '../notifications/router.ts'
import { CalendarHeadsUp } from './calendar-heads-up.ts'
import { FiredStore } from './fired-store.ts'
import { readHeadsUpMinutes } from './heads-up-minutes.ts'
import { KeptHeadsUps } from './kept-heads-ups.ts'
import { type MeetingActions, registerMeetingOps } from './ops.ts'

interface MeetingsDeps extends MeetingActions {
  /** The file of the meetings that the user was told of. */
  storagePath: string
  settings: Pick<KeyValueStore, 'get' | 'set'>
  readCalendar: ReadCalendar
  isCalendarDisconnected(): boolean
  busy(): Promise<QuietState>
  notify(notice: NotifyRequest): void
  /** Gets the whole list after each change. */
  onHeadsUps(headsUps: HeadsUp[]): void
}

/** Tells the user of meetings that are about to start, and keeps these for the island. */
export function createMeetings(deps: MeetingsDeps) {
  const { settings, readCalendar, busy, notify } = deps
  const kept = new KeptHeadsUps(deps.onHeadsUps)
  const watcher = new CalendarHeadsUp({
    readCalendar,
    isDisconnected: deps.isCalendarDisconnected,
    busy,
    minutes: () => readHeadsUpMinutes(settings),
    announced: new FiredStore(deps.storagePath),
    onRead: (keys, from, to) => kept.dropMissing(keys, from, to),
    notify(headsUp) {
      // The notice opens the island, which then offers to join the meeting.
      kept.record(headsUp)
      notify({
        kind: 'meeting',
        title: headsUp.title,
        body: headsUp.line,
        urgency: 'high',
        speak: true,
        key: meetingNoticeKey(headsUp.key),
      })
    },
  })
  return {
    headsUps: () => kept.list(),
    registerOps: (handle: Handle) => registerMeetingOps(handle, { ...deps, kept, watcher }),
    start: () => watcher.start(),
    /** Call it when the machine wakes up: a meeting may have started meanwhile. */
    wake: () => void watcher.checkAgain(),
    stop: () => watcher.stop(),
  }
}
