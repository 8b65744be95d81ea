import { phrase } from '../../util/phrase-pattern.ts'
import { subjectWords } from './subject-words.ts'
import { type TimeSpan, takeTimeSpan } from './time-span.ts'

export interface CalendarAsk {
  source: 'calendar'
  /**
   * "free": whether, or when, the user has time. "next", "first" and "last" want one event; "find" wants the event that
   * `words` are about.
   */
  want: 'list' | 'count' | 'free' | 'next' | 'first' | 'last' | 'find'
  span?: TimeSpan
  words?: string[]
  /** What the event is beside its words: "flight" in "my flight to Oslo". */
  kind?: string
  /** The ask is about when the user has time, not whether. */
  whenFree?: true
  /** The ask wants the place of the event. */
  where?: true
  /** The ask wants the end of the event. */
  ends?: true
}

const CALENDAR = phrase`(?:(?:work|personal|family) )?(?:calendar|schedule|agenda|planner)`
const EVENT = phrase`
  events?|meetings?|appointments?|calls?|engagements?|plans|commitments?|video calls?|one on ones?|1:1s?|interviews?`
/** Whether a word such as "meeting" says of an event only that it is one. */
export const isAnyEvent = (word: string): boolean => new RegExp(`^(?:${EVENT.source})$`).test(word)

const SCHEDULED = phrase`(?: (?:scheduled|planned|booked|coming up|lined up|going on|on|left|ahead))?(?: (?:on|in) my ${CALENDAR})?`
const SHOW = phrase`what's|what is|whats|show|show me|check|read|read me|tell me|give me|list|look at|pull up|see|go over|go through|run me through`

/** Each fits what an ask says beside its time. */
const LISTS = [
  phrase`^(?:${SHOW}) (?:what's |what is |everything )?(?:on |in )?(?:my |the )?${CALENDAR}(?: look(?:s|ing)?)?(?: like)?$`,
  phrase`^my ${CALENDAR}$`,
  phrase`^(?:how does|how do|how is|how's|what does|what do) my (?:day|week|weekend|month|morning|afternoon|evening|${CALENDAR}) look(?:ing)?(?: like)?$`,
  phrase`^(?!i have (?:an? )?(?:${EVENT}))(?:do i have|have i got|got|are there|is there|i have|have|what|which|what are|any|show|show me|list|tell me|what about)(?: (?:any|an?|my|the|all my|other|more))?(?: upcoming| other| more)? (?:${EVENT})(?: (?:do i have|have i got|are there|are|am i in))?${SCHEDULED}$`,
  phrase`^(?:what are|what's|what is|show me) my (?:upcoming )?(?:${EVENT})$`,
  phrase`^(?!(?:i have|there's) (?!anything))(?:(?:do i have|have i got|is there|i have|got|there's) )?(?:anything|something|stuff|much|a lot) (?:scheduled|planned|booked|on)?(?: ?(?:on|in) my ${CALENDAR})$`,
  phrase`^what(?: else)? (?:do i have|have i got|is|'s) (?:(?:on|in) my ${CALENDAR}|coming up(?: on my ${CALENDAR})?)$`,
  phrase`^(?:what's|what is) (?:coming up|up next|happening|going on) (?:on|in) my ${CALENDAR}$`,
]
/** These speak of the calendar only together with a time. */
const LISTS_OF_TIME = [
  phrase`^(?:what|how) (?:does|do|will) look(?: like)?$|^what's coming up$|^where do i (?:have|need) to be$|^who am i (?:meeting|seeing)(?: with)?$`,
  phrase`^what(?: else)? (?:do i have|have i got)(?: (?:on|planned|scheduled|booked|going on|lined up|coming up))?$`,
  phrase`^(?:do i have|have i got) (?:anything|something|stuff|any plans|plans|much)(?: (?:on|else|planned|scheduled|booked|going on|lined up|to do))?$`,
  phrase`^(?:what am i|what are we) (?:doing|up to)$`,
  phrase`^(?:what are|what's|do i have|any) (?:my |our |any )?plans?(?: for)?$`,
  phrase`^(?:how busy am i|what's my (?:day|week|weekend|morning|afternoon|evening)(?: look(?:ing)?)? like|how's my (?:day|week|morning|afternoon)|how's)$`,
  phrase`^(?:${SHOW}) ${CALENDAR}$`,
  phrase`^(?:what's|what is) (?:on|happening|going on) for me$`,
]
const COUNT = phrase`^how many (?:${EVENT})(?: (?:do i have|have i got|are there|i have|am i in|are on my ${CALENDAR}))?${SCHEDULED}$`
const FREE = phrase`
  ^(?:am i|will i be|are we) (?:free|available|open|busy|booked|doing anything)(?: for (?:a |an )?[\w ]{1,20})?$|
  ^(?:do i have|have i got|is there) (?:any |some |a )?(?:free )?(?:time|slot|gap|space|room)(?: free)?(?: (?:on|in) my ${CALENDAR})?$|
  ^is my (?:(?:day|week|morning|afternoon|evening|weekend|${CALENDAR}) )?(?:free|clear|open|empty|full|busy)$`
const WHEN_FREE = phrase`^(?:when|what time|what times) (?:am|will) i (?:be )?(?:free|available|open)$|^when do i have (?:any |some )?(?:free )?time$|^what free time do i have$`

const ASK_ONE = phrase`when's|when is|what time is|what time's|what's|what is|where's|where is|who's|who is|which is|show me|tell me|when does|what time does`
const ONE = phrase`^(?:${ASK_ONE}) my (?<which>next|first|last) (?:${EVENT}|thing)(?: (?:start|end|on my ${CALENDAR}|about))?$`
const DAY_STARTS = phrase`^(?:what time|when) (?:do i|does my day) (?<which>start|end|finish)$`
const ONE_WITHOUT_NOUN = phrase`^(?:what's|what is|what do i have) (?<which>next|first|last) (?:on|in) my ${CALENDAR}$|^(?:what|where) do i have (?<which>next)$`

/** Things that stand in calendars. "The concert" may be any concert, so the second group needs "my". */
const KEPT_IN_CALENDARS = phrase`
  appointments?|meetings?|interviews?|stand-?up|check-?up|dentist|doctor|haircut|one on one|1:1|physio|therapist|therapy|optician|vet`
const MAYBE_IN_CALENDARS = phrase`
  calls?|lessons?|class|session|lunch|dinner|breakfast|brunch|coffee|date|drinks|party|wedding|concert|gig|flight|train|trip|reservation|
  booking|exam|test|practice|rehearsal|viewing|review|sync|retro|webinar|conference|workshop|visit|training|yoga|gym|vacation|holiday|event|demo|presentation`
const FINDS = [
  phrase`^(?<ask>when's|when is|when are|what time is|what time's|what day is|what date is|where's|where is|where are) (?<mine>my |our |the |that )(?<what>.+)$`,
  phrase`^(?<ask>when|what time|what day|where) (?:do|will|am|are) (?:i|we) (?:have |got |get |having |getting |seeing |see |meeting |meet |going to |go to )(?<mine>my |our |the |a |an )?(?<what>.+)$`,
  phrase`^(?<ask>do i have|have i got|is there) (?<mine>an? |my |the )(?<what>.+)$`,
  phrase`^(?<ask>am i) (?:meeting|seeing) (?<mine>my |the )?(?<what>.+)$`,
]
const ANYTHING = phrase`^(?:${KEPT_IN_CALENDARS}|${MAYBE_IN_CALENDARS}|next|first|last|today|scheduled|planned|booked|coming|up|again|be|start|starting|with)$`
/** A search would look for an event with these words. "My flight from Oslo" would find the one to Oslo. */
const NO_SUBJECT = /\b(?:any|some)(?:one|body)\b|\bnow$|\bfrom\b/
const MEETS = phrase`^(?:(?:when|what time|what day|where) )?(?:am|are|do|will) (?:i|we) (?:meeting|meet|seeing|see)\b`

/** "My week" is a time, too. */
const OWN_TIME = /\bmy (day|week|weekend|month|morning|afternoon|evening)\b/
/** About the journey itself, which no calendar knows. */
const UNDER_WAY = /\b(?:land(?:ing|ed)?|delayed|boarding|on time|leaving|arriv\w+)\b/

function readFind(rest: string): Pick<CalendarAsk, 'words' | 'kind' | 'where'> | null {
  for (const form of FINDS) {
    const { ask = '', mine = '', what = '' } = form.exec(rest)?.groups ?? {}
    const isKept = new RegExp(`\\b(?:${KEPT_IN_CALENDARS.source})\\b`, 'i').test(what)
    const mayBeKept = new RegExp(`\\b(?:${MAYBE_IN_CALENDARS.source})\\b`, 'i').test(what)
    const isMine = /^(?:my|our) $/.test(mine)
    if (!what || NO_SUBJECT.test(what) || !(isKept || (mayBeKept && isMine) || MEETS.test(rest))) continue
    const kinds = what.match(
      new RegExp(`\\b(?:${KEPT_IN_CALENDARS.source}|${MAYBE_IN_CALENDARS.source})\\b`, 'gi'),
    )
    const words = subjectWords(what)?.filter((word) => !ANYTHING.test(word))
    // "My dentist appointment" is found under its first word.
    const named = words?.length ? words : kinds?.slice(0, 1)
    if (!named?.length) continue
    const kind = words?.length ? kinds?.[0]?.toLowerCase() : undefined
    return { words: named, ...(kind && { kind }), ...(ask.startsWith('where') && { where: true as const }) }
  }
  return null
}

/** "What's on my calendar today?", "Am I free tomorrow at 3?", "When is my dentist appointment?" */
export function readCalendarAsk(text: string, now: number): CalendarAsk | null {
  const { rest: left, span: named } = takeTimeSpan(text, now)
  const rest = left.replace(/(?<=^|\s)'s (?=\w)/, 'my ').replace(/ (?:on|in|for|at)$/, '')
  const own = OWN_TIME.exec(rest)?.[1]
  const span = named ?? (own && takeTimeSpan(own === 'day' ? 'today' : `this ${own}`, now).span)
  const ends = /\b(?:end|finish)$/.test(rest)
  const ask = { source: 'calendar' as const, ...(span && { span }), ...(ends && { ends }) }
  const fits = (forms: RegExp[]) => forms.some((form) => form.test(rest))
  if (COUNT.test(rest)) return { ...ask, want: 'count' }
  if (WHEN_FREE.test(rest)) return { ...ask, want: 'free', whenFree: true }
  if (FREE.test(rest) && span) return { ...ask, want: 'free' }
  const which = (ONE.exec(rest) ?? ONE_WITHOUT_NOUN.exec(rest))?.groups?.which
  if (which === 'next' || which === 'first' || which === 'last') {
    const where = /^where/.test(rest)
    return { ...ask, want: which, ...(where && { where }) }
  }
  const edge = DAY_STARTS.exec(rest)?.groups?.which
  if (edge) return { ...ask, want: edge === 'start' ? 'first' : 'last' }
  if (fits(LISTS) || (span && fits(LISTS_OF_TIME))) return { ...ask, want: 'list' }
  const found = UNDER_WAY.test(rest) ? null : readFind(rest)
  return found && { ...ask, want: 'find', ...found }
}
