/*
 * Words the request for a brief; the title and names come from invitations, so they stand in it as
 * quoted single lines, apart from the instructions.
 */
import type { MeetingToPrepare } from '../../../shared/daily/meetings.ts'
import { oneLine } from '../../../shared/util/one-line.ts'
import { quoted } from '../../safety/orders/quoted.ts'

const MAX_NAMED = 4

/** The ask for a short brief before a meeting. */
export function buildMeetingPrepAsk({ title, attendees = [], startsAt }: Partial<MeetingToPrepare>): string {
  // Names after the fourth are left out: a to e gives a, b, c, d.
  const names = attendees.slice(0, MAX_NAMED).map((name) => quoted(oneLine(name)))
  const people = names.length > 0 ? ` with ${names.join(', ')}` : ''
  const start = startsAt ? ` starting at ${startsAt}` : ''
  return `Prepare a concise pre-meeting brief for ${quoted(oneLine(title ?? '') || 'upcoming meeting')}${people}${start}: summarize recent emails, open docs, and action items with these participants. Read only; do not send anything.`
}
