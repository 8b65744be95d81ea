import type { HeadsUp } from '../../../shared/daily/meetings.ts'
import type { QuietState } from '../../../shared/ipc/audio.ts'
import { presentFields } from '../../../shared/util/present.ts'
import { unrefTimer } from '../../../shared/util/unref-timer.ts'
import { countOf } from '../../../shared/util/words.ts'
import type { LocalEvent } from '../../connectors/local/calendar/event-rows.ts'
import type { ReadCalendar } from '../../connectors/local/calendar/read-calendar.ts'
import type { FiredStore } from './fired-store.ts'

const TICK_MS = 30_000
const MINUTE_MS = 60_000
/** The call before a meeting may last into it, and the machine may wake up during it. */
const LATE_MS = 5 * MINUTE_MS
/** Each read starts two processes, so it serves some minutes. */
const READ_EVERY_MS = 4 * MINUTE_MS
/** An unreadable calendar is tried less often. */
const CALENDAR_OFF_PAUSE_MS = 10 * MINUTE_MS

interface CalendarHeadsUpDeps {
  readCalendar: ReadCalendar
  /** Whether the user has disconnected the calendar, which is then not read. */
  isDisconnected(): boolean
  /** Whether a call is going on or the screen is being shared. Does not reject. */
  busy(): Promise<QuietState>
  /** How many minutes before a meeting the user is told; 0 when never. */
  minutes(): number
  announced: Pick<FiredStore, 'has' | 'mark'>
  notify(headsUp: HeadsUp): void
  /** Gets the keys of all meetings that start between two times, at each read. */
  onRead(keys: ReadonlySet<string>, from: number, to: number): void
}

const keyOf = ({ id, start }: LocalEvent) => `${id}@${new Date(start).toISOString()}`

function startsIn(start: number, now: number): string {
  const minutes = Math.round((start - now) / MINUTE_MS)
  if (minutes > 0) return `starts in ${countOf(minutes, 'minute')}`
  return minutes < 0 ? `started ${countOf(-minutes, 'minute')} ago` : 'starts now'
}

const headsUpOf = (event: LocalEvent, now: number): HeadsUp => ({
  key: keyOf(event),
  title: event.title,
  line: `${event.title} ${startsIn(event.start, now)}.`,
  startsAt: new Date(event.start).toISOString(),
  ...presentFields({ joinUrl: event.video?.url, attendees: event.attendees }),
})

/** The same meeting may stand in several calendars, and not each copy has the link. */
function withoutCopies(events: readonly LocalEvent[]): LocalEvent[] {
  const byMeeting = new Map<string, LocalEvent>()
  for (const event of events) {
    const meeting = `${event.title}@${event.start}`
    if (!byMeeting.get(meeting)?.video) byMeeting.set(meeting, event)
  }
  return [...byMeeting.values()]
}

/** An appointment in the calendar is no call, so it holds back no news of the next one. */
const isInCall = ({ quiet, reasons }: QuietState) => quiet && reasons.some((reason) => reason !== 'calendar')

/** Tells the user once of each meeting that is about to start, but not during a call. */
export class CalendarHeadsUp {
  readonly #deps: CalendarHeadsUpDeps
  /** The events of the last read, which serve until `#readAgainAt`. */
  #events: readonly LocalEvent[] = []
  #readAgainAt = 0
  /** The system doesn't let Jarn read the calendar. */
  calendarOff = false
  #isChecking = false
  #timer: NodeJS.Timeout | undefined

  constructor(deps: CalendarHeadsUpDeps) {
    this.#deps = deps
  }

  start(): void {
    void this.check()
    this.#timer = setInterval(() => void this.check(), TICK_MS)
    unrefTimer(this.#timer)
  }

  stop(): void {
    clearInterval(this.#timer)
  }

  /** Reads the calendar also when it was read a short while ago. */
  checkAgain(): Promise<void> {
    this.#readAgainAt = 0
    return this.check()
  }

  async check(): Promise<void> {
    if (this.#isChecking) return
    this.#isChecking = true
    try {
      await this.#announceDue()
    } finally {
      this.#isChecking = false
    }
  }

  async #announceDue(): Promise<void> {
    const { isDisconnected, busy, minutes, announced, notify, onRead } = this.#deps
    if (isDisconnected()) {
      this.#readAgainAt = 0
      onRead(new Set(), Number.NEGATIVE_INFINITY, Number.POSITIVE_INFINITY)
      return
    }
    const leadMs = minutes() * MINUTE_MS
    if (leadMs === 0) return
    const isRead = Date.now() >= this.#readAgainAt
    if (isRead) await this.#read(leadMs)
    if (this.#due(leadMs).length === 0) return
    const state = await busy()
    if (isInCall(state)) {
      const held = this.#due(leadMs).length
      console.log(`[jarn-calendar] heads-up held (${state.reasons.join(', ')}): ${held} meeting(s)`)
      return
    }
    // The meeting may have been moved since the calendar was read.
    if (!isRead) await this.#read(leadMs)
    const due = this.#due(leadMs)
    if (due.length === 0) return
    announced.mark(due.map(keyOf))
    for (const event of withoutCopies(due)) notify(headsUpOf(event, Date.now()))
    console.log(`[jarn-calendar] heads-up sent for ${due.length} meeting(s)`)
  }

  /** The meetings that are about to start, and of which the user has not been told. */
  #due(leadMs: number): LocalEvent[] {
    return this.#near(leadMs).filter((event) => !this.#deps.announced.has(keyOf(event)))
  }

  #near(leadMs: number): LocalEvent[] {
    const now = Date.now()
    return this.#events.filter(({ busy, start }) => busy && start > now - LATE_MS && start <= now + leadMs)
  }

  async #read(leadMs: number): Promise<void> {
    const readAt = Date.now()
    const read = await this.#deps.readCalendar(readAt - LATE_MS, readAt + leadMs + READ_EVERY_MS + MINUTE_MS)
    this.calendarOff = !read.ok && read.error === 'calendar_off'
    this.#events = read.ok ? read.events : []
    const isOff = !read.ok && ['calendar_off', 'no_helper'].includes(read.error)
    this.#readAgainAt = readAt + (read.ok ? READ_EVERY_MS : isOff ? CALENDAR_OFF_PAUSE_MS : 0)
    if (read.ok) this.#deps.onRead(new Set(this.#near(leadMs).map(keyOf)), readAt - LATE_MS, readAt + leadMs)
  }
}
