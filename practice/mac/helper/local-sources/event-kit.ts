/*
 * Gives scripts the classes of EventKit, backed by the practice Mac's rows of events and
 * reminders. A store settles at its creation which of the two it may use, and a script must make a
 * new one after access is granted. Searches take two steps: a predicate carries its bounds or its
 * flag as an inner value, and the matching call unwraps it to filter the rows. Saving unwraps the
 * row that the setters of a new event or reminder have filled. Dates are kept as local text and
 * compared in seconds.
 */
import type { OwnDataPermission, PermissionWord } from '../../../../src/platform/chromium/protocol.ts'
import {
  classOf,
  componentsOf,
  dateOf,
  dayText,
  localText,
  objectOf,
  secondsOf,
  textOf,
  unwrapped,
  wrapped,
} from './objective-c.ts'
import type { PracticeEvent, PracticeGuest, PracticeReminder } from './own-data.ts'
import type { ScriptMac } from './script-run.ts'

type Block = (...args: unknown[]) => void

/**
 * These are the raw values of EKAuthorizationStatus, which scripts compare with.
 */
const STATUS: Record<PermissionWord, number> = { 'not-determined': 0, restricted: 1, denied: 2, granted: 3 }
/**
 * The position is EventKit's entity type, 0 for events and 1 for reminders. Permissions, requests
 * and the store's access are all looked up by it, so the order must stay.
 */
const KINDS: OwnDataPermission[] = ['calendar', 'reminders']
/**
 * In this list and the next two, the position of a word is the number that a script receives:
 * "accepted" is 2. A new word must not shift the others.
 */
const ANSWERS = ['unknown', 'pending', 'accepted', 'declined', 'tentative']
const AVAILABILITIES = ['busy', 'free', 'tentative', 'unavailable']
const STATES = ['none', 'confirmed', 'tentative', 'cancelled']
/** What is asked for beyond four years is left out without an error. */
const MAX_SPAN_S = 4 * 366 * 86_400
const READ_ONLY = ['Birthdays', 'Holidays']

/**
 * JavaScript reads a date alone as midnight in UTC, but a date with a time as local. The added
 * time makes an all-day date start at local midnight.
 */
const secondsAt = (local: string) => Date.parse(local.length === 10 ? `${local}T00:00` : local) / 1000

/** Each repeat of an event is an event of its own, with the same id. */
function repeatsOf(event: PracticeEvent, until: number): PracticeEvent[] {
  const { repeats, start, end } = event
  if (!repeats) return [event]
  const found: PracticeEvent[] = []
  // The limit counts from the event's first start, not from the period searched. A daily event
  // thus repeats for about five and a half years.
  for (let at = 0; at < 2000; at++) {
    const move = (text: string) => {
      const date = new Date(secondsAt(text) * 1000)
      // Each repeat is reckoned from the original date, not from the one before. A yearly 29
      // February falls on 1 March in common years, and is back on the 29th in the next leap year.
      if (repeats === 'yearly') date.setFullYear(date.getFullYear() + at)
      else date.setDate(date.getDate() + at * (repeats === 'weekly' ? 7 : 1))
      // The time of day is copied as text, so nine o'clock stays nine o'clock across a change to
      // summer time. A date alone has nothing behind its tenth character and stays a date.
      return `${dayText(date)}${text.slice(10)}`
    }
    if (secondsAt(move(start)) > until) break
    found.push({ ...event, start: move(start), end: move(end) })
  }
  return found
}

export function createEventKit(mac: ScriptMac): Record<string, object> {
  const { rows, systemVersion } = mac
  const namesSources = systemVersion >= 14

  // An all-day event includes its last day. One that ends on the 5th ends at midnight of the 6th
  // before version 13, and one second earlier from then on. The day is added on the calendar,
  // because a day with a clock change doesn't have 24 hours.
  function endOf({ end, all_day }: PracticeEvent): number {
    if (!all_day) return secondsAt(end)
    const next = new Date(secondsAt(end) * 1000)
    next.setDate(next.getDate() + 1)
    return next.getTime() / 1000 - (systemVersion >= 13 ? 1 : 0)
  }

  const calendarOf = (title: string) =>
    objectOf('EKCalendar', {
      title: () => title,
      allowsContentModifications: () => !READ_ONLY.includes(title),
    })

  // A name with an @ is taken for a mail address: the name is then null, and the address is found
  // only in the URL.
  const guestOf = ({ name, status = 'accepted', isRoom = false }: PracticeGuest, isMe = false) =>
    objectOf('EKParticipant', {
      name: () => (name.includes('@') ? null : name),
      URL: () => objectOf('NSURL', { absoluteString: () => (name.includes('@') ? `mailto:${name}` : '') }),
      isCurrentUser: () => isMe,
      participantStatus: () => ANSWERS.indexOf(status),
      participantType: () => (isRoom ? 2 : 1),
    })

  const eventOf = (row: PracticeEvent) =>
    objectOf('EKEvent', {
      eventIdentifier: () => row.id,
      title: () => row.title,
      startDate: () => dateOf(secondsAt(row.start)),
      endDate: () => dateOf(endOf(row)),
      isAllDay: () => row.all_day ?? false,
      location: () => row.location,
      notes: () => row.notes,
      URL: () => row.url && objectOf('NSURL', { absoluteString: () => row.url }),
      hasRecurrenceRules: () => row.repeats !== undefined,
      status: () => STATES.indexOf(row.status ?? 'none'),
      availability: () => AVAILABILITIES.indexOf(row.availability ?? 'busy'),
      calendar: () => calendarOf(row.calendar ?? 'Home'),
      // An event with neither guests nor an answer of the user's has no list at all. Otherwise the
      // user comes first, as the only one marked as current user, and counts as accepted where no
      // answer is given.
      attendees: () =>
        (row.attendees || row.my_status) && [
          guestOf({ name: 'Robin', ...(row.my_status && { status: row.my_status }) }, true),
          ...(row.attendees ?? []).map((guest) =>
            guestOf(typeof guest === 'string' ? { name: guest } : guest),
          ),
        ],
    })

  const reminderOf = ({ title, due, list, notes, completed }: PracticeReminder) =>
    objectOf('EKReminder', {
      calendarItemIdentifier: () => title,
      title: () => title,
      notes: () => notes,
      calendar: () => calendarOf(list ?? 'Reminders'),
      dueDateComponents: () => due && componentsOf(due),
      completionDate: () => completed && dateOf(secondsAt(completed)),
    })

  /** A new store is empty until the person has allowed it, and stays so afterwards. */
  function createStore() {
    // Read once per store, by entity type. The status below is read anew on each call, so it can
    // say granted while an older store still gives nothing.
    const open = KINDS.map((kind) => mac.permission(kind) === 'granted')
    /** Under osascript this block isn't always called, while the status does change. */
    const request = (kind: number) => mac.later(() => void mac.ask(KINDS[kind]!))
    // Besides the fixed names, a calendar or list exists only while some row names it. The set
    // drops names that several rows share.
    const calendars = (kind: number): string[] =>
      kind === 0
        ? ['Birthdays', ...new Set(['Home', ...rows.events.flatMap(({ calendar }) => calendar ?? [])])]
        : [...new Set(['Reminders', ...rows.reminders.flatMap(({ list }) => list ?? [])])]
    return objectOf('EKEventStore', {
      // From version 14 the store has only the two full-access requests, and before that only the
      // older one. Scripts can ask here which they may call; any other selector gets false.
      respondsToSelector: (name: string) => namesSources && name.startsWith('requestFullAccessTo'),
      ...(namesSources
        ? {
            requestFullAccessToEventsWithCompletion: (_block: Block) => request(0),
            requestFullAccessToRemindersWithCompletion: (_block: Block) => request(1),
          }
        : { requestAccessToEntityTypeCompletion: (kind: number, _block: Block) => request(kind) }),
      calendarsForEntityType: (kind: number) => (open[kind] ? calendars(kind).map(calendarOf) : []),
      defaultCalendarForNewEvents: () => (open[0] ? calendarOf('Home') : null),
      defaultCalendarForNewReminders: () => (open[1] ? calendarOf('Reminders') : null),
      // The end is cut to 1464 days after the start. The calendars have no effect on the search.
      predicateForEventsWithStartDateEndDateCalendars: (from: object, to: object, _calendars: unknown) =>
        objectOf('NSPredicate', {}, [secondsOf(from), Math.min(secondsOf(to), secondsOf(from) + MAX_SPAN_S)]),
      // Repeats are unfolded before the filter, since an event's first date may lie long before
      // the period. What overlaps the period is found, but touching isn't enough: an event from 9
      // to 10 is missing from a search that starts at 10.
      eventsMatchingPredicate(predicate: object) {
        const [from, to] = unwrapped(predicate) as [number, number]
        // They come in no order.
        return (open[0] ? rows.events : [])
          .flatMap((row) => repeatsOf(row, to))
          .filter((row) => secondsAt(row.start) < to && endOf(row) > from)
          .toReversed()
          .map(eventOf)
      },
      predicateForIncompleteRemindersWithDueDateStartingEndingCalendars: (
        _from: unknown,
        _to: unknown,
        _calendars: unknown,
      ) => objectOf('NSPredicate', {}, false),
      predicateForCompletedRemindersWithCompletionDateStartingEndingCalendars: (
        _from: unknown,
        _to: unknown,
        _calendars: unknown,
      ) => objectOf('NSPredicate', {}, true),
      // The predicate's inner value is true for completed reminders and false for open ones.
      // Without access the block gets null, which a script can tell from an empty list.
      fetchRemindersMatchingPredicateCompletion(predicate: object, block: Block) {
        const found = rows.reminders.filter(({ completed }) => Boolean(completed) === unwrapped(predicate))
        mac.later(() => block(wrapped(open[1] ? found.map(reminderOf) : null)))
      },
      saveEventSpanCommitError(event: object, _span: number, commit: boolean, _error: unknown) {
        const row = unwrapped(event) as PracticeEvent
        // Without commit nothing is stored, and the caller gets false. The event also needs a
        // calendar that can be written to.
        if (!open[0] || !commit || !row.calendar || READ_ONLY.includes(row.calendar)) return false
        // A date that can't be read gives NaN, and every comparison with NaN is false. The negated
        // form refuses such an event, where a plain "less than" would let it through.
        if (!(endOf(row) >= secondsAt(row.start))) return false
        // The setters store a time as well. An all-day event is cut to its ten characters of date,
        // the form by which secondsAt knows a date alone.
        const days = row.all_day && { start: row.start.slice(0, 10), end: row.end.slice(0, 10) }
        mac.change(() => rows.addEvent({ ...row, ...days }))
        return true
      },
      saveReminderCommitError(reminder: object, commit: boolean, _error: unknown) {
        if (!open[1] || !commit) return false
        mac.change(() => rows.addReminder(unwrapped(reminder) as PracticeReminder))
        return true
      },
    })
  }
  const calendarNamed = (calendar: object) => String(unwrapped((calendar as { title: object }).title))

  function createEvent(_store: object) {
    // The setters write into this row, which is also the object's inner value, so a save takes
    // what was set up to then. The id exists from the start and can be read before saving.
    const row: PracticeEvent = { id: crypto.randomUUID(), title: '', start: '', end: '' }
    const setDate = (field: 'start' | 'end') => (date: object) => {
      row[field] = localText(secondsOf(date))
    }
    return objectOf(
      'EKEvent',
      {
        eventIdentifier: () => row.id,
        setTitle: (title: unknown) => Object.assign(row, { title: textOf(title) }),
        setNotes: (notes: unknown) => Object.assign(row, { notes: textOf(notes) }),
        setLocation: (location: unknown) => Object.assign(row, { location: textOf(location) }),
        setCalendar: (calendar: object) => Object.assign(row, { calendar: calendarNamed(calendar) }),
        setAllDay: (allDay: boolean) => Object.assign(row, { all_day: allDay }),
        setStartDate: setDate('start'),
        setEndDate: setDate('end'),
      },
      row,
    )
  }

  function createReminder(_store: object) {
    const row: PracticeReminder = { title: '' }
    return objectOf(
      'EKReminder',
      {
        setTitle: (title: unknown) => Object.assign(row, { title: textOf(title) }),
        setNotes: (notes: unknown) => Object.assign(row, { notes: textOf(notes) }),
        // A reminder's calendar is kept as its list, the field that reminderOf and the store's
        // calendars read.
        setCalendar: (calendar: object) => Object.assign(row, { list: calendarNamed(calendar) }),
        setDueDateComponents: (due: object) => Object.assign(row, { due: unwrapped(due) }),
        addAlarm: (alarm: object) => Object.assign(row, { alarm: unwrapped(alarm) }),
      },
      row,
    )
  }

  return {
    EKEventStore: classOf('EKEventStore', createStore, {
      authorizationStatusForEntityType: (kind: number) => STATUS[mac.permission(KINDS[kind]!)],
    }),
    EKEvent: objectOf('EKEvent', { eventWithEventStore: createEvent }),
    EKReminder: objectOf('EKReminder', { reminderWithEventStore: createReminder }),
    EKAlarm: objectOf('EKAlarm', {
      // The alarm's inner value is its time as local text, which addAlarm copies into the
      // reminder's row.
      alarmWithAbsoluteDate: (date: object) => objectOf('EKAlarm', {}, localText(secondsOf(date))),
    }),
  }
}
