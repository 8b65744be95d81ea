import { stripRequestWords } from '../../../../shared/asks/lead-ins.ts'
import { DURATION, NUM, parseDuration, withoutCommas } from '../../../../shared/asks/times/duration.ts'
import {
  CLOCK,
  DAY,
  HOUR,
  resolveWhen,
  splitWhen,
  WHEN,
  type WhenParts,
} from '../../../../shared/asks/times/when.ts'
import { phrase } from '../../../../shared/util/phrase-pattern.ts'
import { withoutTakenBackTime } from './self-correction.ts'

interface TimerSet {
  kind: 'timer-set'
  durationMs: number
  label?: string
  /** The label is what the user is to be reminded of when the timer ends. */
  reminder?: true
}

export type TimerAsk =
  | TimerSet
  | { kind: 'timers-set'; timers: TimerSet[] }
  /**
   * `local`: the reminder is due so soon that one of Jarn's own timers is used. `topic`: the title is not an action,
   * as in "remind me about the meeting".
   */
  | { kind: 'remind'; title: string; topic?: true; durationMs?: number; dueAt: number; local: boolean }
  /** `name` is the "pasta" of "cancel the pasta timer". With `reminder`, the ask is about reminders. */
  | { kind: 'timer-cancel'; all: boolean; name?: string; reminder?: true }
  /**
   * `name` is the "pasta" of "how long does the pasta have left", which may be about no timer. `id` is the timer that "it"
   * means.
   */
  | { kind: 'timer-status'; name?: string; id?: string }

const LOCAL_REMIND_LIMIT_MS = 60 * 60_000
const MAX_ASK_CHARS = 200

const VERB = phrase`
  (?:(?:let's )?(?:set|start|create|make|add|put on|do|run)|give me|(?:I|we)(?:'d like| want| need)|can (?:I|we) (?:have|get))(?: me| up)?`
const ARTICLE = phrase`(?:an?|another|the|my)(?: (?:new|quick|short|simple|little|separate|second))?`
const SET = phrase`(?:${VERB} )?(?:${ARTICLE} )?`
const TIMER = phrase`(?:countdown )?timer|countdown`
/** The task of "to check the oven" is for the end of the timer, and that of "to meditate" for the time until then. */
const PURPOSE = phrase`
  (?: (?:for|called|named|labell?ed) (?<label>.+)|
  (?:(?: to|,? and)? remind me| so (?:that )?I remember) to (?<reminder>.+)| (?:to|so (?:that )?I can) (?<task>.+))?`
const BEFORE_DURATION = phrase`
  (?:for|of|to|in|from|(?:to|that|which) (?:go(?:es)? off|rings?|ends?) (?:in|after))(?: (?:another|the next))?`
const TIMER_SET = [
  phrase`^${SET}(?:${TIMER}|alarm) (?:${BEFORE_DURATION} )?(?<duration>${DURATION})${PURPOSE}$`,
  phrase`^${SET}(?<duration>${DURATION}) (?:${TIMER}|alarm)${PURPOSE}$`,
  phrase`^${VERB} ${ARTICLE} (?<label>\w+(?: \w+)?) timer (?:for|to) (?<duration>${DURATION})$`,
  phrase`^${VERB} ${ARTICLE} (?<duration>${DURATION}) (?<label>\w+(?: \w+)?) timer$`,
  phrase`^${VERB} ${ARTICLE} timer (?:for|called|named) (?<label>.+?)(?: for| in)? (?<duration>${DURATION})$`,
  phrase`^(?:remind|wake|ping|alert) me (?:up |again )?in (?<duration>${DURATION})$`,
]
/** A bare number, as in "set a timer for 5", counts minutes. */
const TIMER_OF_MINUTES_RE = phrase`^(?:${SET}${TIMER}(?: for| to)?|remind me in) (?<minutes>(?!an?$)${NUM})$`

/** An ask for something with a timer in it. */
const PUTS_TIMER_RE = /^add\b.* to (?:an?|my|our|the|this)\b/i
/** In a label, such as "the pasta and a five minute one for the eggs", "the pasta and 5 for the eggs" or "1 hour and remind me". */
const FURTHER_ASK_RE = phrase`\bthen\b|^(?!an? )${DURATION}|\band remind me\b|\band\b.* ${DURATION}|\band (?:${NUM}|(?:another )?one|another) for\b`
/**
 * As in "a timer for 20 or 30 minutes", "for 30 seconds less than 5 minutes" and "ten minutes to six", which name no
 * single duration.
 */
const NO_LABEL_RE = phrase`
  (?:^| )(?:or|to|and|than|under|over|by|minus|of|hundred|times|x|-|at (?:least|most))$|^to ${HOUR}$`
/**
 * What separates the timers of "a 9 minute timer for the pasta and one for the tea for 4 minutes". After "then", the next
 * one would have to start when the first ends.
 */
const NEXT_TIMER_RE = phrase` and (?=(?:${ARTICLE}|one) )`

const REMIND = phrase`remind me|(?:set|add|create|make)(?: me)? a reminder(?! to (?:my|the) calendar\b)(?: for)?`
const ABOUT = phrase`to|(?<topic>about|that|of)`
const REMIND_IN = [
  phrase`^${REMIND} (?:in |after )?(?<duration>${DURATION}) ${ABOUT} (?<title>.+)$`,
  phrase`^${REMIND} ${ABOUT} (?<title>.+) (?:in|after) (?<duration>${DURATION})$`,
  phrase`^in (?<duration>${DURATION}) remind me ${ABOUT} (?<title>.+)$`,
]
/** In "that the meeting is at 5" and "to pack for tomorrow", the time belongs to the title. */
const TO = phrase`to|(?<topic>about|of)`
const TITLE_GOES_ON = phrase`
  (?: (?:for|by|before|after|until|till|from|since|to|about|is|are|was|due|a week)(?: at| on)?)`
const TITLE_GOES_ON_RE = phrase`${TITLE_GOES_ON}$`
/** In "read chapter 5 tomorrow" and "pay 4.30 tomorrow", the number is no time. */
const TITLE_COUNTS = phrase`
  (?: (?:chapters?|pages?|part|lesson|unit|section|step|task|item|exercise|question|problem|episode|season|level|room|
  gate|floor|ticket|issue|invoice|order|number|version|draft|week|day|module|channel|flight|
  buy|get|bring|take|read|print|pack|pay)
  (?= \d+(?:\.\d+)? (?![ap]\.?m|o'clock)))`
/** "Call Ben 4.30 tomorrow" names a time, but "install Python 3.12 tomorrow" and "send Ben 12.50 tomorrow" name none. */
const MAY_BE_AMOUNT_RE = phrase`^\d+\.\d+ (?![ap]\.?m|o'clock)`
const REMIND_AT = [
  phrase`^${REMIND} (?<when>${DAY}) to (?<title>.+) (?<clock>at ${CLOCK})$`,
  phrase`^${REMIND} (?<when>${WHEN}) ${ABOUT} (?<title>.+)$`,
  phrase`^${REMIND} ${TO} (?<title>.+?)(?<!${TITLE_GOES_ON}|${TITLE_COUNTS}) (?<when>${WHEN})$`,
  phrase`^(?<when>${WHEN}) remind me ${ABOUT} (?<title>.+)$`,
]
const MONTH = phrase`
  jan(?:uary)?|feb(?:ruary)?|mar(?:ch)?|apr(?:il)?|may|june?|july?|aug(?:ust)?|sept?(?:ember)?|oct(?:ober)?|
  nov(?:ember)?|dec(?:ember)?`
const DAY_OF_MONTH = phrase`\d{1,2}(?:st|nd|rd|th)?`
/** A title that ends in a day, as in "pay rent on the 3rd" before "at 9". The reminder is not for today then. */
const ENDS_IN_DAY_RE = phrase`
  (?:^| )(?!today|tonight|(?:this|in the) (?:morning|afternoon|evening))
  (?:${DAY}|tmr?w|tom+or+ow|mon|tues?|wed|thurs?|fri|on (?:sat|sun)|(?:next|this) (?:week|weekend|month|year)|
  in ${DURATION}|(?:the )?\d{1,2}(?:st|nd|rd|th)|on the (?:first|fifteenth|last)|
  (?:in|next|${DAY_OF_MONTH}(?: of)?) ${MONTH}|${MONTH} ${DAY_OF_MONTH}|\d{1,2}[/.]\d{1,2}(?:[/.]\d{2,4})?|
  on (?:\S+ ){0,3}(?:day|eve|birthday|weekend)|(?:end|start|middle) of (?:the|next|this) (?:week|month|year))$`
const TIME_OR_DAY = phrase`in ${DURATION}|at ${CLOCK}|${DAY}`
/** As in "set a timer for 5 minutes and remind me to call Robin at 6", which is two asks. */
const OWN_TIME_RE = phrase` (?:${TIME_OR_DAY})$`
/** In a title, such as "take my pills at 8am and" or "check the oven and in 40 minutes take it out". */
const SECOND_TIME_RE = phrase` (?:and|or)(?: at| on)?$| and (?:in ${DURATION}|at ${CLOCK}|${DAY} to) `
/** "Remind me about this tomorrow" speaks of something that only the planner sees. */
const POINTS_RE = /^(?:[a-z]+ )?(?:this|that|it|these|those)$/i
/** As in "feed the cat at 9 and lock up" before "at 10". */
const FIRST_TIME_RE = phrase` (?:${TIME_OR_DAY}) and `
/** A reminder that repeats is a routine, and one due time would be wrong for it. */
const REPEATS_RE = phrase`\b(?:every|each (?:day|morning|evening|week|month)|daily|weekly|monthly|recurring|repeating)\b`

/** "Remind me at 5 to vote, also remind me at 6 to cook" and "remind me at 5 to vote. And text Tom." */
const SECOND_ASK_RE = phrase`
  \b(?:and|also|then) (?:please )?(?:remind me|set (?:an?|another) (?:\S+ ){0,2}(?:timer|alarm|reminder))\b|
  (?<!\b(?:dr|mr|mrs|ms|st|[ap]\.?m))[.?!;] \w`

export const CANCEL_VERB = phrase`cancel|stop|end|clear|delete|remove|dismiss|kill|forget|drop|scrap`
const CANCEL = phrase`
  ^(?:${CANCEL_VERB}|(?:turn|shut|switch)(?: off|(?= .* off$))) (?:all (?:of )?)?
  (?:(?:the|my|a|that|this|those|these|every|both)(?: (?:of )?(?:the|my))? )?
  (?:(?:current|running|active|next) )?(?<name>(?:(?!(?:the|my|other|wrong|longer|shorter) )[\w-]+ ){1,2}?)??
  (?:timers?|(?<!^(?:turn|shut|switch) .*)(?<reminder>reminders?))(?: off)?
  (?: for (?:now|the moment|today|good|me)| (?:for|about) (?:the |my )?(?<purpose>\w+(?: \w+)?)|(?<= reminders?) to (?<task>.+))?$`
const CANCEL_ALL = phrase`\b(?:all|every|both|timers|reminders)\b`
const STATUS = [
  phrase`^(?:how (?:long|much(?: time| longer)?|many (?:minutes|seconds))|what's|what is|time)(?: is| are| do I have)?(?: left| remaining)? on (?:the|my) (?:\w+ )?timers?$`,
  phrase`^how (?:long|much (?:time|longer))(?: is(?: it| left)?)? (?:until|till) (?:the|my) (?:\w+ )?timer (?:is (?:done|up|over)|ends|rings|goes off|runs out)$`,
  phrase`^how (?:long|much (?:time|longer)|many (?:minutes|seconds))(?: is| are|'s| do I have| have I(?: got)?)? (?:left|remaining)$`,
  phrase`^(?:how much longer|time left)$`,
  phrase`^when (?:does|will|is) (?:the|my) (?:\w+ )?timer (?:go(?:ing to go)? off|end|ring|finish|run out|done|up|over)$`,
  phrase`^is (?:the|my) (?:\w+ )?timer (?:done|up|over|finished)(?: yet)?$`,
  phrase`^(?:(?:check|show(?: me)?|list|how's|how is) (?:the |my )?timers?(?: doing| going)?|timer status|(?:is|are) (?:the|my|any|there an?y?) timers? (?:still )?(?:running|going))$`,
  phrase`^(?:do I have an?y?|(?:what|which)) timers?(?: do I have| are)?(?: running| going| set)?$`,
]
const STATUS_OF_NAMED = phrase`
  ^how (?:long|much (?:time|longer))(?:
  (?: has| does| is there|'s| is)? (?:the|my) (?<name>\w+(?: \w+)??) (?:(?:got|have|has) )?(?:left|to go)|
  (?: is| do I have)?(?: left)? (?:on|for) (?:the|my) (?<subject>\w+(?: \w+)?))$`

const tidyTitle = (title = '') => title.trim().replace(/^"([^"]*)"$/, '$1')

function groupsOf(patterns: RegExp[], text: string) {
  return patterns.map((pattern) => pattern.exec(text)?.groups).filter((groups) => groups !== undefined)
}

/**
 * Whether a title names a time that may be meant for the reminder. When the reminder's own time was said before the
 * title, those in "join the call at 3 and take notes" and "pack for Friday" belong to the title.
 */
function namesOtherTime(title: string, text: string, { day, clock }: WhenParts): boolean {
  if (SECOND_TIME_RE.test(title)) return true
  const isLast = text.endsWith(title)
  if (FIRST_TIME_RE.test(title) && !(isLast && clock)) return true
  const endDay = day ? null : ENDS_IN_DAY_RE.exec(title)
  return endDay !== null && !(isLast && TITLE_GOES_ON_RE.test(title.slice(0, endDay.index)))
}

function readReminder(text: string, now: number): TimerAsk | null {
  const [after] = groupsOf(REMIND_IN, text)
  if (after) {
    const durationMs = parseDuration(after.duration!)
    const title = tidyTitle(after.title)
    if (
      !durationMs ||
      !title ||
      POINTS_RE.test(title) ||
      namesOtherTime(title, text, { day: 'today', clock: after.duration })
    )
      return null
    return {
      kind: 'remind',
      title,
      ...(after.topic && { topic: true }),
      durationMs,
      dueAt: now + durationMs,
      local: durationMs < LOCAL_REMIND_LIMIT_MS,
    }
  }
  for (const groups of groupsOf(REMIND_AT, text)) {
    const when = splitWhen([groups.when, groups.clock].filter(Boolean).join(' '))
    const title = tidyTitle(groups.title)
    if (!when || !title) continue
    if (text.endsWith(groups.when!) && MAY_BE_AMOUNT_RE.test(groups.when!)) return null
    if (POINTS_RE.test(title) || namesOtherTime(title, text, when)) return null
    const dueAt = resolveWhen(when, now)
    if (dueAt === null) return null
    return { kind: 'remind', title, ...(groups.topic && { topic: true }), dueAt, local: false }
  }
  return null
}

/** In "a 10 minute timer for me", it is no label. */
const FOR_ME_RE = /(?<=\b(?:timer|countdown|minutes?|hours?|seconds?)) for me\b/gi
const LINK_RE = /^(?:(?:and|also|now|then) )+/i
const FROM_NOW_RE = new RegExp(phrase`(?:\b(?:in|for) )?(${DURATION}) from now\b`, 'gi')
const ABOUT_TIME_RE = phrase`\b(?:at (?:around|about)|around) (?=${HOUR}(?: ${DAY})?(?:$| to ))`
/** "Um" anywhere, and the words around a duration that don't change it, as in "for like ten minutes or so". */
const HEDGE_RE = new RegExp(
  phrase`\b(?:u+m+|u+h+|erm?) |\b(?:like|about|around|roughly|maybe|just|only|exactly|precisely) (?=${DURATION})|(?<=${DURATION}) or so\b`,
  'gi',
)

/** A sentence of its own after the ask. */
const THANKS_RE = /(?<=[.!]) (?:thanks|thank you)[.!]*$/i

/** The ask without commas, hesitations, a time that was taken back and the words that only make it a request. */
export function plainAsk(ask: string): string {
  // No timer ask is that long, and the patterns are slow on long runs of digits.
  if (ask.length > 2 * MAX_ASK_CHARS) return ask
  const text = withoutCommas(withoutTakenBackTime(stripRequestWords(ask.replace(THANKS_RE, ''))))
    .replace(HEDGE_RE, '')
    .replace(FOR_ME_RE, '')
    .replace(FROM_NOW_RE, 'in $1')
    .replace(ABOUT_TIME_RE, 'at ')
    .replace(LINK_RE, '')
  return stripRequestWords(text)
}

/** "How's it going?" is no question about a timer. */
const IT_RE = /\b(?:it|that)\b(?! going$)/i

/**
 * Turns words that were said right after Jarn spoke of a timer into an ask: "and one for the eggs for 5 minutes", "another
 * one" and "how long is left on it?".
 */
export function furtherTimerAsk(said: string): string {
  const ask = plainAsk(said).replace(
    /^(?:set |start )?(?:another(?: one)?(?= for |$)|one(?= for ))/i,
    'set a timer',
  )
  const named = ask.replace(IT_RE, 'the timer')
  return STATUS.some((pattern) => pattern.test(named)) ? named : ask
}

function readTimer(text: string): TimerSet | null {
  const [timer] = groupsOf([...TIMER_SET, TIMER_OF_MINUTES_RE], text)
  const durationMs = timer && parseDuration(timer.duration ?? `${timer.minutes} minutes`)
  const { reminder, task } = timer ?? {}
  const label = tidyTitle(reminder ?? (task ? `to ${task}` : timer?.label))
  const isOther = PUTS_TIMER_RE.test(text) || REPEATS_RE.test(text) || OWN_TIME_RE.test(reminder ?? '')
  if (!durationMs || isOther || FURTHER_ASK_RE.test(label) || NO_LABEL_RE.test(label)) return null
  return { kind: 'timer-set', durationMs, ...(label && { label }), ...(reminder && { reminder: true }) }
}

/** Reads an ask that sets several timers and does nothing else. */
function readTimers(text: string): TimerAsk | null {
  const [first = '', ...others] = text.split(NEXT_TIMER_RE)
  const named = others.map((part) =>
    part.replace(phrase`^(?:another )?one\b|^another(?= for\b)|(?<=^an? ${DURATION} )one\b`, 'timer'),
  )
  const timers = [first, ...named.map((part) => `set a ${part.replace(/^an? /, '')}`)].map(readTimer)
  return others.length > 0 && timers.every((timer) => timer !== null) ? { kind: 'timers-set', timers } : null
}

/** Reads an ask to set, cancel or check a timer, or to be reminded. */
export function parseTimerAsk(ask: string, now = Date.now()): TimerAsk | null {
  const text = plainAsk(ask).replace(/^actually (?=(?:set|start|stop|remind|cancel)\b)/i, '')
  if (text.length > MAX_ASK_CHARS) return null
  const timers = readTimers(text)
  if (timers || groupsOf([...TIMER_SET, TIMER_OF_MINUTES_RE], text).length > 0)
    return timers ?? readTimer(text)
  const [cancel] = groupsOf([CANCEL], text)
  if (cancel) {
    const name = cancel.purpose ?? cancel.task ?? cancel.name?.trim()
    return {
      kind: 'timer-cancel',
      all: CANCEL_ALL.test(text),
      ...(name && { name }),
      ...(cancel.reminder && { reminder: true }),
    }
  }
  if (STATUS.some((pattern) => pattern.test(text))) return { kind: 'timer-status' }
  const [status] = groupsOf([STATUS_OF_NAMED], text)
  if (status) return { kind: 'timer-status', name: status.name ?? status.subject }
  return REPEATS_RE.test(text) || SECOND_ASK_RE.test(text) ? null : readReminder(text, now)
}
