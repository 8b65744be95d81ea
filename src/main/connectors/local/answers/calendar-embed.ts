/*
 * Turns events into a single calendar card, or into no card when there are none. It first works
 * out whether all of them fall on one day, since this decides both whether the card has a date
 * heading and how each row words its time. The first event is taken as the earliest, and days are
 * counted from it.
 */
import type { NotchEmbed } from '../../../../shared/answers/records.ts'
import { ITEMS_MAX } from '../../../../shared/answers/visuals/lists.ts'
import { DAY_NAMES } from '../../../../shared/daily/job-wording.ts'
import { calendarDays } from '../../../../shared/util/calendar-days.ts'
import { presentFields } from '../../../../shared/util/present.ts'
import type { LocalEvent } from '../calendar/event-rows.ts'
import { lengthText, timeText } from './time-words.ts'

/** "Jan 5" */
const shortDate = (at: number) => new Date(at).toLocaleDateString('en-US', { month: 'short', day: 'numeric' })

/** The events as the island shows them. Those of several days say on which day each one is. */
export function calendarEmbed(events: readonly LocalEvent[]): NotchEmbed[] {
  const [first] = events
  if (!first) return []
  const day = new Date(first.start)
  // One millisecond before the end is the last day covered, so an all-day event from midnight to
  // midnight does not count as several days.
  const lastsDays = ({ start, end, allDay }: LocalEvent) => allDay && calendarDays(start, end - 1) > 0
  const daysOn = Math.max(...events.map(({ start }) => calendarDays(first.start, start)))
  const isOneDay = daysOn === 0 && !events.some(lastsDays)
  const timeOf = (event: LocalEvent) => {
    const { start, end, allDay } = event
    if (lastsDays(event)) return `${shortDate(start)} to ${shortDate(end - 1)}`
    if (isOneDay) return allDay ? 'All day' : timeText(start)
    // A weekday is clear only within a week.
    const day = daysOn < 7 ? DAY_NAMES[new Date(start).getDay()]!.slice(0, 3) : shortDate(start)
    // Gives "Mon 9 AM" within a week, but "Jan 5, 9 AM" beyond it.
    return allDay ? `${day}, all day` : `${day}${daysOn < 7 ? '' : ','} ${timeText(start)}`
  }
  // Without a common day, the spread adds no heading fields. An event with video passes its join
  // link in place of a location.
  return [
    {
      kind: 'calendar',
      ...(isOneDay && {
        dateLabel: DAY_NAMES[day.getDay()]!,
        monthLabel: day.toLocaleDateString('en-US', { month: 'short' }),
        dayNumber: String(day.getDate()),
      }),
      events: events.slice(0, ITEMS_MAX).map((event) => ({
        title: event.title,
        time: timeOf(event),
        ...presentFields({
          duration: event.allDay ? '' : lengthText(event.end - event.start),
          location: event.video ? '' : event.location,
          attendees: event.attendees.slice(0, 6),
          joinUrl: event.video?.url,
        }),
      })),
    },
  ]
}
