import type { MeetingToPrepare } from '../../../shared/daily/meetings.ts'

const MAX_NAMED = 4

/** The ask for a short brief before a meeting. */
export function buildMeetingPrepAsk({ title, attendees = [], startsAt }: Partial<MeetingToPrepare>): string {
  const people = attendees.length > 0 ? ` with ${attendees.slice(0, MAX_NAMED).join(', ')}` : ''
  const start = startsAt ? ` starting at ${startsAt}` : ''
  return `Prepare a concise pre-meeting brief for "${title?.trim() || 'upcoming meeting'}"${people}${start}: summarize recent emails, open docs, and action items with these participants. Read only; do not send anything.`
}
