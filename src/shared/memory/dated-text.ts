import { phrase } from '../util/phrase-pattern.ts'

/** How many days from today each of these means. */
const DAYS = {
  'day after tomorrow': 2,
  tomorrow: 1,
  today: 0,
  tonight: 0,
  'last night': -1,
  yesterday: -1,
}
/** "Today's news" needs no date, and a day in brackets has one. */
const UNDATED = /\b(?!['’]|(?: \w+)? \()/
const DAY_RE = phrase`\b(${Object.keys(DAYS)})(?: (?:morning|afternoon|evening|night))?${UNDATED}`
/** "Every last Friday" comes again, and "my last week at work" is not the one before this. */
const PERIOD_RE = phrase`
  (?<!\b(?:every|each|the|my|our) )\b(?:(?:this|next|last) (?:week|weekend|month|year|(?:mon|tues|wednes|thurs|fri|satur|sun)day)|
  (?<=\b(?:is|are|starts?|ends?|expires?|due|leave|leaves|arrives?) )in (?:\d+|an?|two|three|four|five|six|ten) (?:day|week|month)s?)${UNDATED}`
/** "USA Today" and the song "Yesterday" are no days. */
const NAME_START_RE = /(?:[\p{L}\p{N}] |["“])$/u
const isName = (words: string, at: number, fact: string) =>
  /^\p{Lu}/u.test(words) && NAME_START_RE.test(fact.slice(0, at))

/** The fact as it was said. */
export const withoutDates = (fact: string): string => fact.replace(/ \((?:as of )?\d{4}-\d\d-\d\d\)/g, '')

/** Adds the date to words such as "tomorrow", which mean another day when the fact is read later. */
export function withDates(fact: string, now = new Date()): string {
  const dateIn = (days: number) =>
    new Date(now.getFullYear(), now.getMonth(), now.getDate() + days).toLocaleDateString('sv-SE')
  return fact
    .replace(new RegExp(DAY_RE, 'gi'), (words, day: string, at: number) =>
      isName(words, at, fact) ? words : `${words} (${dateIn(DAYS[day.toLowerCase() as keyof typeof DAYS])})`,
    )
    .replace(new RegExp(PERIOD_RE, 'gi'), (words, at: number, dated: string) =>
      isName(words, at, dated) ? words : `${words} (as of ${dateIn(0)})`,
    )
}
