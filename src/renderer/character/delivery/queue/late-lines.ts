/*
 * Rewords a delayed result so that it does not sound as if it had just happened: a finished line
 * gets a new lead, and facts for the voice get a note of their age.
 */
import { countOf } from '../../../../shared/util/words.ts'

const ALREADY_LATE_RE = /^(?:earlier|while you were|a while ago)\b/i
const DONE_LEAD_RE = /^(?:done|finished)(?: for ([^:]{1,60}))?:\s*(.+)$/is

const uncapitalised = (text: string) =>
  /^(?:I\b|[A-Z]{2})/.test(text) ? text : text.charAt(0).toLowerCase() + text.slice(1)

/** Returns the line as it is said some time after the event. */
export function earlierLead(text: string): string {
  const line = text.trim()
  if (!line || ALREADY_LATE_RE.test(line)) return line
  const [, name, rest = line] = DONE_LEAD_RE.exec(line) ?? []
  return `Earlier, ${name ? `for ${name}: ` : ''}${uncapitalised(rest)}`
}

export function lateFactsLine(ageMs: number): string {
  const minutes = Math.max(1, Math.round(ageMs / 60_000))
  // 89 minutes is still told in minutes, while 90 rounds from 1.5 to 2 hours.
  const age = minutes < 90 ? countOf(minutes, 'minute') : countOf(Math.round(minutes / 60), 'hour')
  return `This happened about ${age} ago. Say that it was earlier, not just now.`
}
