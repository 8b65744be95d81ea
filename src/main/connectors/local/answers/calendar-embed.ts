import type { NotchEmbed } from '../../../../shared/answers/records.ts'
import { DAY_NAMES } from '../../../../shared/daily/job-wording.ts'
import { calendarDays } from '../../../../shared/util/calendar-days.ts'
import { presentFields } from '../../../../shared/util/present.ts'
import type { LocalEvent } from '../calendar/event-rows.ts'
import { lengthText, timeText } from './time-words.ts'

const MAX_EVENTS = 12

/** The events as the island shows them. Those of several days say on which day each one is. */
export function calendarEmbed(events: readonly LocalEvent[]): NotchEmbed[] {
  const [first] = events
  if (!first) return []
  const day = new Date(first.start)
  const isOneDay = events.every(({ start }) => calendarDays(first.start, start) === 0)
  const timeOf = ({ start, allDay }: LocalEvent) => {
    const day = DAY_NAMES[new Date(start).getDay()]!.slice(0, 3)
    if (allDay) return isOneDay ? 'All day' : `${day}, all day`
    return isOneDay ? timeText(start) : `${day} ${timeText(start)}`
  }
  return [
    {
      kind: 'calendar',
      ...(isOneDay && {
        dateLabel: DAY_NAMES[day.getDay()]!,
        monthLabel: day.toLocaleDateString('en-US', { month: 'short' }),
        dayNumber: String(day.getDate()),
      }),
      events: events.slice(0, MAX_EVENTS).map((event) => ({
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
