import { phrase } from '../../../../shared/util/phrase-pattern.ts'

const REPORTS_STOP_RE = phrase`
  \b(?:I (?:stopped|gave up|couldn't|could not|can't|cannot|wasn't able|was unable|didn't finish|did not finish|
  haven't (?:found|finished))|stopped because|(?:is|was) blocked|blocked by|failed (?:to|because)|timed out)\b`
const ASKS_OF_PERSON_RE = phrase`
  \b(?:I need your?|needs? you to|(?:could|can) you|please|hands off|don't (?:touch|move)|
  leave (?:the|your) (?:mouse|cursor|keyboard)|your (?:cursor|mouse|keyboard|screen) for)\b`

/** Whether a task's caption asks something of the user or reports a stop, so that it must not go unsaid. */
export const captionNeedsThePerson = (line: string): boolean =>
  line.trim().endsWith('?') || REPORTS_STOP_RE.test(line) || ASKS_OF_PERSON_RE.test(line)
