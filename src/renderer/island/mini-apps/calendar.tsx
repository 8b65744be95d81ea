// biome-ignore-all lint/suspicious/noArrayIndexKey: events have no identity but their position
import { joined } from '../visuals/labels.ts'
import { Pill } from '../visuals/pill.tsx'
import kit from '../visuals/visuals.module.css'
import styles from './mini-apps.module.css'
import { type MiniAppProps, OpenButton } from './parts/actions.tsx'
import { Head } from './parts/head.tsx'

/**
 * For events that bring no colour of their own.
 */
const DEFAULT_COLOR = '#60a5fa'
const SHOWN_ATTENDEES = 3

/**
 * Five names give the first three followed by ` +2`; three or fewer get no suffix. A missing list
 * counts as empty and gives an empty string.
 */
function attendeesText(names: string[] = []): string {
  const others = names.length - SHOWN_ATTENDEES
  return names.slice(0, SHOWN_ATTENDEES).join(', ') + (others > 0 ? ` +${others}` : '')
}

/**
 * The link buttons need no check here, because `OpenButton` draws nothing without an address: an
 * event without `joinUrl` simply has no Join button, and the head has none without `actionUrl`.
 * Rows are keyed by position, which suits them as they hold no state of their own here.
 */
export function CalendarMiniApp({ embed, actions }: MiniAppProps<'calendar'>) {
  const { title = 'Schedule', dateLabel, monthLabel, dayNumber, actionUrl, actionLabel = 'Open' } = embed
  // Either the month or the day is enough for a badge. With neither, the value stays falsy and
  // `Head` gets no element as its lead.
  const badge = (monthLabel || dayNumber) && (
    <span className={styles.date}>
      <small>{monthLabel}</small>
      {dayNumber}
    </span>
  )
  return (
    <>
      <Head lead={badge} title={title} lines={[dateLabel]}>
        <OpenButton url={actionUrl} actions={actions}>
          {actionLabel}
        </OpenButton>
      </Head>
      <ul className={kit.stack}>
        {embed.events.map((event, index) => (
          <li key={index} className={styles.event}>
            <i style={{ background: event.color ?? DEFAULT_COLOR }} />
            <p className={kit.grow}>
              {event.title}
              <small className={kit.sub}>{joined(event.time, event.duration)}</small>
              <small className={kit.sub}>{joined(event.location, attendeesText(event.attendees))}</small>
            </p>
            <Pill>{event.calendar}</Pill>
            <OpenButton url={event.joinUrl} actions={actions}>
              Join
            </OpenButton>
          </li>
        ))}
      </ul>
    </>
  )
}
