import { scriptOf } from './script.ts'

/** Reads and writes events (kind 0) and reminders (kind 1). The numbers are those of EventKit. */
export const EVENT_KIT_SCRIPT = scriptOf(`
ObjC.import('EventKit')

const status = (kind) => Number($.EKEventStore.authorizationStatusForEntityType(kind))
const newStore = () => $.EKEventStore.alloc.init
/** EventKit takes no other calendar, and the user may have set one. */
const gregorian = $.NSCalendar.calendarWithIdentifier('gregorian')
/** At most four years are read at once; EventKit leaves out what is later. */
const MAX_SPAN_MS = 4 * 365 * 86400000

function request(kind) {
  const store = newStore()
  let isAnswered = false
  const answered = () => {
    isAnswered = true
  }
  if (!isTrue(store.respondsToSelector('requestFullAccessToEventsWithCompletion:')))
    store.requestAccessToEntityTypeCompletion(kind, answered)
  else if (kind === 0) store.requestFullAccessToEventsWithCompletion(answered)
  else store.requestFullAccessToRemindersWithCompletion(answered)
  // The block isn't called on every system.
  wait(() => isAnswered || status(kind) !== 0, 55)
}

const nameOf = (guest) =>
  text(guest.name) || (guest.URL.isNil() ? '' : text(guest.URL.absoluteString).replace(/^mailto:/, ''))
const guestOf = (guest) => ({
  name: nameOf(guest),
  isUser: isTrue(guest.isCurrentUser),
  answer: Number(guest.participantStatus),
  // Rooms (2) and equipment (3) are invited too.
  isPerson: ![2, 3].includes(Number(guest.participantType)),
})

const eventRow = (event) => ({
  id: text(event.eventIdentifier),
  title: text(event.title),
  allDay: isTrue(event.isAllDay),
  location: text(event.location),
  notes: text(event.notes),
  url: event.URL.isNil() ? '' : text(event.URL.absoluteString),
  calendar: text(event.calendar.title),
  repeats: isTrue(event.hasRecurrenceRules),
  status: Number(event.status),
  availability: Number(event.availability),
  guests: listOf(event.attendees).map(guestOf),
})

/** The events that overlap a time range, the earliest first. */
function eventsBetween(store, from, to) {
  const found = []
  for (let at = from; at === from || at < to; at += MAX_SPAN_MS) {
    const span = store.predicateForEventsWithStartDateEndDateCalendars(dateAt(at), dateAt(Math.min(to, at + MAX_SPAN_MS)), $())
    for (const event of listOf(store.eventsMatchingPredicate(span))) {
      const start = msOf(event.startDate)
      // One that began before this part came with the part before.
      if (at === from || start >= at) found.push({ event, start, end: msOf(event.endDate) })
    }
  }
  return found.sort((one, other) => one.start - other.start || one.end - other.end)
}

/** The calendar or list of this name, or the default one. Returns an error's word when there is none. */
function calendarFor(store, kind, name) {
  const all = listOf(store.calendarsForEntityType(kind))
  const usual = kind === 0 ? store.defaultCalendarForNewEvents : store.defaultCalendarForNewReminders
  const mayChange = (calendar) => isTrue(calendar.allowsContentModifications)
  if (!name) return usual.isNil() ? (all.find(mayChange) ?? 'read_only') : usual
  const named = all.filter((calendar) => plain(text(calendar.title)) === plain(name))
  return named.find(mayChange) ?? (named.length > 0 ? 'read_only' : 'not_found')
}

const ops = {
  status: () => [status(0), status(1)],
  request({ kinds }) {
    for (const kind of kinds) if (status(kind) === 0) request(kind)
    return [status(0), status(1)]
  },
  /** Returns no more than the first "max" ones. */
  events({ from, to, terms, max }) {
    if (status(0) !== 3) return { error: 'calendar_off' }
    const rows = []
    for (const { event, start, end } of eventsBetween(newStore(), from, to)) {
      if (rows.length >= max) break
      // Reading all of every event in a year would take seconds.
      const searched = () => [event.title, event.location, event.notes].map(text).concat(listOf(event.attendees).map(nameOf))
      if (terms.length === 0 || holds(searched(), terms)) rows.push({ ...eventRow(event), start, end })
    }
    return rows
  },
  addEvent({ title, from, to, allDay, location, notes, calendar: name }) {
    // With 4, events can be added but not read.
    if (status(0) < 3) return { error: 'calendar_off' }
    const store = newStore()
    const calendar = calendarFor(store, 0, name)
    if (typeof calendar === 'string') return { error: calendar }
    const event = $.EKEvent.eventWithEventStore(store)
    event.setTitle(title)
    event.setAllDay(allDay)
    event.setStartDate(dateAt(from))
    event.setEndDate(dateAt(to))
    if (location) event.setLocation(location)
    if (notes) event.setNotes(notes)
    event.setCalendar(calendar)
    if (!isTrue(store.saveEventSpanCommitError(event, 0, true, $()))) return { error: 'failed' }
    return { id: text(event.eventIdentifier), calendar: text(calendar.title) }
  },
  reminders({ completed }) {
    if (status(1) !== 3) return { error: 'reminders_off' }
    const store = newStore()
    const wanted = completed
      ? store.predicateForCompletedRemindersWithCompletionDateStartingEndingCalendars($(), $(), $())
      : store.predicateForIncompleteRemindersWithDueDateStartingEndingCalendars($(), $(), $())
    let found
    store.fetchRemindersMatchingPredicateCompletion(wanted, (reminders) => {
      found = listOf(reminders)
    })
    if (!wait(() => found !== undefined, 12)) return { error: 'failed' }
    return found.map((reminder) => {
      const due = reminder.dueDateComponents
      const [year, month, day, hour] = due.isNil()
        ? []
        : [due.year, due.month, due.day, due.hour].map((part) => Number(part))
      return {
        id: text(reminder.calendarItemIdentifier),
        title: text(reminder.title),
        notes: text(reminder.notes),
        list: text(reminder.calendar.title),
        // A part that isn't set is a huge number.
        ...(day <= 31 && { day: [year, month, day] }),
        ...(hour <= 23 && { at: msOf(gregorian.dateFromComponents(due)) }),
        ...(completed && { completed: msOf(reminder.completionDate) }),
      }
    })
  },
  addReminder({ title, at, hasTime, notes, list }) {
    if (status(1) !== 3) return { error: 'reminders_off' }
    const store = newStore()
    const calendar = calendarFor(store, 1, list)
    if (typeof calendar === 'string') return { error: calendar }
    const reminder = $.EKReminder.reminderWithEventStore(store)
    reminder.setTitle(title)
    reminder.setCalendar(calendar)
    if (notes) reminder.setNotes(notes)
    // The units are those of a day, and of a day with its time.
    if (at) reminder.setDueDateComponents(gregorian.componentsFromDate(hasTime ? 124 : 28, dateAt(at)))
    // A due time alone makes no sound.
    if (hasTime) reminder.addAlarm($.EKAlarm.alarmWithAbsoluteDate(dateAt(at)))
    if (!isTrue(store.saveReminderCommitError(reminder, true, $()))) return { error: 'failed' }
    return { list: text(calendar.title) }
  },
}
`)
