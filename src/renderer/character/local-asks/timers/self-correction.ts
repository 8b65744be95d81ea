import { DURATION, mayCountHours, NUM, numberOf } from '../../../../shared/asks/times/duration.ts'
import { DAY, HOUR } from '../../../../shared/asks/times/when.ts'
import { phrase } from '../../../../shared/util/phrase-pattern.ts'

const GAP = phrase`[\s,.;:…—–-]+(?:(?:u+m+|u+h+|erm?)[\s,.…—–-]+)*`
const LEAD = phrase`(?:(?:no|wait|sorry|actually|(?:or )?rather|I meant?|make (?:that|it))${GAP}){1,4}`
const PREPOSITION = phrase`(?:at|in|for|to) `
const AMOUNT = phrase`${DURATION}|${HOUR}|${NUM}`
const STARTS_WITH_NUMBER_RE = phrase`^${NUM}(?![a-z])`
const BARE_NUMBER_RE = phrase`^${NUM}$`
const HOURS_RE = phrase`^(${NUM})[ -]?(?:hours?|hrs?|h)$`

const AMOUNTS_RE = phrase`(?<![\w.-])(?<old>${AMOUNT})${GAP}${LEAD}${PREPOSITION}?(?<meant>${AMOUNT})(?![\w-])`
const DAYS_RE = phrase`\b${DAY}${GAP}${LEAD}(?<meant>${DAY})\b`
const LAST_WORDS_RE = phrase`[,.;:…—–]\s*${LEAD}(?<words>${PREPOSITION}?(?<meant>${AMOUNT}))$`
const SAID_TIME_RE = phrase`(?<=\b(?:in|for|a|an) )${DURATION}|(?<=\bat )${HOUR}`
const COUNT_RE = phrase`(?<![\w.-])(?!an?\b)${NUM}(?!\w)`

/** "Ten minutes" and "twelve" make "twelve minutes", and "one hour" and "ten" make "ten minutes". */
function corrected(old: string, meant: string): string {
  if (!BARE_NUMBER_RE.test(meant) || !STARTS_WITH_NUMBER_RE.test(old)) return meant
  const [, hours] = HOURS_RE.exec(old) ?? []
  if (hours && !mayCountHours(meant.toLowerCase(), numberOf(hours.toLowerCase()))) return `${meant} minutes`
  return old.replace(STARTS_WITH_NUMBER_RE, () => meant)
}

/** Leaves out the time that the speaker took back, as in "at five, no, six o'clock". */
export function withoutTakenBackTime(ask: string): string {
  const text = ask
    .replace(AMOUNTS_RE, (_, old: string, meant: string) => corrected(old, meant))
    .replace(DAYS_RE, '$<meant>')
  const last = LAST_WORDS_RE.exec(text)
  const before = text.slice(0, last?.index)
  const time = last && SAID_TIME_RE.exec(before)
  if (!time) return text
  const { words = '', meant = '' } = last.groups!
  const afterTime = before.slice(time.index + time[0].length)
  // In "at five to buy two lemons, no, three" it is the lemons that become three.
  if (BARE_NUMBER_RE.test(words) && COUNT_RE.test(afterTime)) return text
  return before.slice(0, time.index) + corrected(time[0], meant) + afterTime
}
