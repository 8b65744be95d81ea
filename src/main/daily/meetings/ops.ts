/*
 * Connects the meeting requests of the app's pages to the kept list, the watcher and the settings.
 * Arguments arrive untyped, so each handler checks or converts them before use. Joining and
 * preparing report failures as a result with `ok: false`, so the page can show the reason.
 */
import type { JoinResult, PrepBriefResult } from '../../../shared/daily/meetings.ts'
import { DAILY_IPC } from '../../../shared/ipc/daily.ts'
import { trimmedText } from '../../../shared/util/cut-text.ts'
import { asObject, textOr } from '../../../shared/util/json.ts'
import { messageOf } from '../../../shared/util/message-of.ts'
import { listOf } from '../../../shared/util/present.ts'
import type { KeyValueStore } from '../../storage/key-value-store.ts'
import type { StartBackgroundAsk } from '../background-ask.ts'
import type { Handle } from '../ipc.ts'
import type { CalendarHeadsUp } from './calendar-heads-up.ts'
import { readHeadsUpMinutes, writeHeadsUpMinutes } from './heads-up-minutes.ts'
import type { KeptHeadsUps } from './kept-heads-ups.ts'
import { buildMeetingPrepAsk } from './prep-ask.ts'

export interface MeetingActions {
  /** Opens an address in the default browser. */
  openAddress(address: string): Promise<void>
  startBackgroundAsk: StartBackgroundAsk
}

interface MeetingOpsDeps extends MeetingActions {
  kept: KeptHeadsUps
  watcher: Pick<CalendarHeadsUp, 'calendarOff' | 'checkAgain'>
  settings: Pick<KeyValueStore, 'get' | 'set'>
  isCalendarDisconnected(): boolean
}

export function registerMeetingOps(handle: Handle, deps: MeetingOpsDeps): void {
  const { kept, watcher, settings, openAddress, startBackgroundAsk } = deps
  handle(DAILY_IPC.headsUpsList, () => kept.list())
  handle(DAILY_IPC.headsUpDismiss, (_event, key) => kept.dismiss(textOr(key, '')))
  // Serves both to read and to change the setting: without `minutes` it only reports. After a
  // change the check is awaited so that `calendarOff` can reflect a new read. The answer holds the
  // stored value, so a refused choice shows up as the old one.
  handle(DAILY_IPC.headsUpMinutes, async (_event, minutes) => {
    if (minutes !== undefined) {
      writeHeadsUpMinutes(settings, minutes)
      await watcher.checkAgain()
    }
    return {
      minutes: readHeadsUpMinutes(settings),
      calendarOff: watcher.calendarOff,
      disconnected: deps.isCalendarDisconnected(),
    }
  })

  handle(DAILY_IPC.joinMeeting, (_event, address, key) => join(address, textOr(key, '')))
  handle(DAILY_IPC.prepMeetingBrief, (_event, meeting) => prepare(meeting))

  async function join(address: unknown, key: string): Promise<JoinResult> {
    const url = URL.parse(textOr(address, '').trim())
    // Text that can't be parsed gives null and fails this test too, as does an http address.
    if (url?.protocol !== 'https:') return { ok: false, error: 'invalid-url' }
    try {
      await openAddress(url.href)
    } catch (error) {
      return { ok: false, error: messageOf(error) }
    }
    // Only after the address has opened, so a meeting whose link failed stays on offer.
    kept.dismiss(key)
    return { ok: true }
  }

  // The ask is built before the try and returned in both cases, so the caller has its text even
  // when the task couldn't start.
  async function prepare(meeting: unknown): Promise<PrepBriefResult> {
    const { title, attendees, startsAt } = asObject(meeting) ?? {}
    const ask = buildMeetingPrepAsk({
      title: trimmedText(title),
      attendees: listOf(attendees).map((name) => trimmedText(name)),
      startsAt: trimmedText(startsAt),
    })
    try {
      return { ok: true, ask, taskId: (await startBackgroundAsk(ask)).id }
    } catch (error) {
      return { ok: false, ask, error: messageOf(error) }
    }
  }
}
