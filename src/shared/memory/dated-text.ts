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
const WEEKDAY = phrase`(?:mon|tues|wednes|thurs|fri|satur|sun)day`
const CALENDAR_DATE = phrase`
  \d{4}-|(?:the )?\d{1,2}(?!\d|:| ?[ap]\.?m)|(?:jan|feb|mar|apr|may|jun|jul|aug|sep|oct|nov|dec)[a-z]* \d`
const EVERY_WEEK = phrase`(?: at \S+(?: [ap]m)?|,)? (?:(?:every|each) (?:other )?week|weekly)\b`
/** One weekday. "On Friday evenings" and "on Monday and Friday" come again, and "on Friday, 8 January" has its date. */
const WEEKDAY_RE = phrase`
  (?<!\bevery(?: \w+){1,2} |${WEEKDAY} (?:and|or) )\b(?:on|arrives?|starts?|due) ${WEEKDAY}\b(?:(?: (?:morning|afternoon|evening|night))\b)?
  (?! (?:morning|afternoon|evening|night|this|next|last)|${EVERY_WEEK}|[.-]\w|,? ${CALENDAR_DATE}|\W+(?:(?:and|or|to|through|until) )?(?:on )?${WEEKDAY})${UNDATED}`
/** "USA Today" and the song "Yesterday" are no days. */
const NAME_START_RE = /(?:[\p{L}\p{N}] |["“])$/u
const isName = (words: string, at: number, fact: string) =>
  /^\p{Lu}/u.test(words) && NAME_START_RE.test(fact.slice(0, at))

/** The fact as it was said. */
export const withoutDates = (fact: string): string => fact.replace(/ \((?:as of )?\d{4}-\d\d-\d\d\)/g, '')

/** The fact without the dates that `withDates` added to weekdays: "Ben doesn't come on Friday" is said on another day. */
export const withoutWeekdayDates = (fact: string): string =>
  fact.replace(/(?<=\b(?:on|arrives?|starts?|due) \w+day(?: \w+)?) \(as of \d{4}-\d\d-\d\d\)/gi, '')

/** Adds the date to words such as "tomorrow", which mean another day when the fact is read later. */
export function withDates(fact: string, now = new Date()): string {
  const dateIn = (days: number) =>
    new Date(now.getFullYear(), now.getMonth(), now.getDate() + days).toLocaleDateString('sv-SE')
  const asOfToday = (words: string, at: number, dated: string) =>
    isName(words, at, dated) ? words : `${words} (as of ${dateIn(0)})`
  return fact
    .replace(new RegExp(DAY_RE, 'gi'), (words, day: string, at: number) =>
      isName(words, at, fact) ? words : `${words} (${dateIn(DAYS[day.toLowerCase() as keyof typeof DAYS])})`,
    )
    .replace(new RegExp(PERIOD_RE, 'gi'), asOfToday)
    .replace(new RegExp(WEEKDAY_RE, 'gi'), asOfToday)
}
