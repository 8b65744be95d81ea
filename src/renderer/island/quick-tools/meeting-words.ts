/*
 * Words the start time and the guests of a meeting for its row.
 */
import { countOf, listWords } from '../../../shared/util/words.ts'

const MINUTE_MS = 60_000
const MAX_NAMED = 3

/** "In 5 minutes", "Now" or "Started 2 minutes ago" */
export function startWords(startsAt: string, now: number): string {
  // Rounds to the nearest minute, so a meeting 12 seconds away is "Now".
  const minutes = Math.round((Date.parse(startsAt) - now) / MINUTE_MS)
  if (minutes > 0) return `In ${countOf(minutes, 'minute')}`
  return minutes < 0 ? `Started ${countOf(-minutes, 'minute')} ago` : 'Now'
}

/** " with Mia, Robin and 2 more" */
export function peopleWords(attendees: readonly string[]): string {
  if (attendees.length === 0) return ''
  // Five guests give three names and "2 more"; three or fewer are all named.
  const more = attendees.length - MAX_NAMED
  return ` with ${listWords(more > 0 ? [...attendees.slice(0, MAX_NAMED), `${more} more`] : attendees)}`
}
