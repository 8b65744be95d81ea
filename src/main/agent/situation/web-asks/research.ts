/*
 * Decides whether an ask can go straight to a public web search, and builds the query for it.
 * matchPublicWebResearchAsk works mostly by exclusion: actions, personal matters, follow-ups and
 * references to earlier messages are ruled out before anything can qualify. What remains must be
 * an instant fact, a figure about usage, or a request for information on a public subject. The
 * query builder removes the same spoken lead and adds the month or year where fresh results
 * matter. It does not check the ask again, so the match has to come first.
 */
import type { CoarseLocation } from '../../../../shared/backend/protocol/lookups.ts'
import type { Situation } from '../../../../shared/loop/situation.ts'
import { cutCharsSafe } from '../../../../shared/util/cut-text.ts'
import { oneLine } from '../../../../shared/util/one-line.ts'
import { phrase, wholeWords } from '../../../../shared/util/phrase-pattern.ts'
import { trimEndChars } from '../../../../shared/util/trim-chars.ts'
import { hasFutureScheduleCue } from '../../loop/plan/future-schedule.ts'
import { lastSegment } from '../../names/path-key.ts'
import { parseInstantWebFact } from './facts.ts'

const QUERY_MAX = 200
const PROJECT_NAME_MIN = 4
/** An earlier time means that the clock is not set. */
const MIN_REAL_EPOCH_MS = Date.UTC(2024, 0, 1)

/**
 * Looks for a short cue, which every match of the pattern contains, before the pattern itself: compiling a large one
 * at its first use takes up to 40 ms.
 */
const withCue = (cue: RegExp, pattern: RegExp) => ({
  // The cue must match wherever the pattern could, or asks would be missed without a sign. When a
  // pattern changes, its cue has to be checked too. The result offers only `test`, so it can't
  // stand in where `exec` or `source` is used.
  test: (text: string) => cue.test(text) && pattern.test(text),
})

const GAP = /[,.!\s]/
const CAN_YOU = /(?:can|could|would) you /
/**
 * Needs the spoken name. Only then is "check" part of the lead: "hey jarn, can you check the
 * latest news" leaves "the latest news".
 */
const NAMED_LEAD = phrase`^(?:(?:hey|hi|hello|ok|okay|yo|um|uh|well|please)${GAP}*)*(?:jarn${GAP}+)+${CAN_YOU}?
  (?:(?:please )?(?:tell me|let me know|check|look up|find out) (?:about )?)?`
/**
 * Runs on what NAMED_LEAD leaves, so it also serves asks without the name.
 */
const PLAIN_LEAD = phrase`^(?:(?:hey|hi|hello|ok|okay|yo|um|uh|please)${GAP}+)?${CAN_YOU}?
  (?:(?:please )?(?:tell me|let me know|look up|find out) (?:about )?)?`

/**
 * One of these words is enough to rule the ask out. The exceptions keep "us open" from counting as
 * "open", and "tell me" or "let me know" from counting as a message to somebody.
 */
const ACTION_VERB = phrase`\b(?:(?<!(?:us|french|australian|british) )open|launch|close|quit|click|press|type|send|
  e-?mail|text|post|write|draft|create|make|add|save|delete|remove|move|copy|paste|download|install|run|book|buy|order|
  schedule|set|switch|go to|(?:tell|ask|let) (?!me\b)\w+|show|pull up|bring up|read|
  summari[sz]e|translate|remember|forget|search|google)\b`
/**
 * "Us" is personal except before words such as "open" or "election". The word boundaries matter
 * for short entries: "day" rules the ask out, but "today" does not.
 */
const PERSONAL_OR_LOCAL = phrase`\b(?:my|mine|our|i|we|us(?! (?:open|news|election|dollar))|your|inbox|calendar|meetings?|
  messages?|slack|files?|folders?|documents?|screen|tabs?|windows?|terminal|repo|commits?|branch|prs?|pull requests?|
  tickets?|issues?|tasks?|builds?|deploys?|errors?|logs?|clipboard|battery|time|date|day|
  e-?mails?|notes?|photos?|pictures?|screenshots?|downloads?|invoices?|parcels?|packages?|appointments?|printer|
  at work|the job|mum|mom|dad|boss|landlord|repairs?|deployments?|stand-?ups?|newsletters?|(?:order|claim) \S*\d+|
  (?:latest|happen(?:ed|ing)) with|
  (?:test|exam|blood|lab|sales|survey) results)\b`
/** "News on the Henderson contract" is about one thing of the user's. "News about Lockheed contracts" is public. */
const ONE_MATTER =
  /\b(?:the|\S+['’]s) (?:\S+ ){0,2}(?:lawyer|doctor|clients?|accounts?|contracts?|offers?|letters?|orders?|claims?|projects?|servers?|school(?! shooting)|app(?! (?:store|have)\b)|product|shop)\b/i
/**
 * Shared by several patterns below, so a new place widens the news topics, the public subjects and
 * the names that isNewsOfUnknown ignores at once.
 */
const PLACE = phrase`(?:the )?(?:world|middle east|white house|uk|us|usa|eu|united (?:states|kingdom)|europe|africa|asia|
  america|afghanistan|argentina|australia|brazil|britain|canada|china|egypt|england|france|gaza|germany|greece|hong kong|
  india|iran|iraq|ireland|israel|italy|japan|(?:north |south )?korea|lebanon|mexico|nigeria|pakistan|palestine|poland|
  russia|scotland|south africa|spain|sudan|syria|taiwan|turkey|ukraine|venezuela|beijing|berlin|brussels|california|
  florida|london|los angeles|moscow|new york|paris|texas|tokyo|washington)\b`
const EVENT = phrase`\b(?:elections?|wars?|cease-?fire|tariffs?|strikes?|storms?|hurricane|earthquake|shooting|
  peace talks|plane crash|wildfires?|climate change|interest rates|markets(?! \w)|stock market|economy|president|pope|iphone|olympics|
  world cup|(?:champions|premier) league)\b`
/** "News from London" is public, "news from the London office" is not. */
const NEWS_TOPIC = phrase`(?:(?:the )?(?:bbc|cnn|nasa|reuters|wall street|new york times)\b|
  (?:(?:around|across) )?${PLACE}(?! (?!(?:today|yesterday|now|right now|recently|this|about|on|in|and|please)\b)\w))`
/** People, teams and banks send news too, which only the user's messages hold. */
const NEWS_FROM_SENDER = withCue(/ from /i, phrase`\b(?:news|word|latest) from (?!${NEWS_TOPIC})`)
const MEDIA_PLAYBACK = phrase`\b(?:play|playing|pause|resume|skip|listen|volume|song|track)\b`
const EXPLANATION = phrase`\b(?:explain|why|how (?:do|does|to|can|should)|teach|walk me|difference|means?)\b`
const LOCAL_SHOPPING = phrase`\b(?:near me|nearby|around here|in stock|cheapest|deals?|delivery|restaurants?)\b`
/**
 * Tested on the ask both with and without its lead, because the pattern only looks at the start.
 */
const FOLLOW_UP_LEAD = phrase`^(?:and|but|also|so|then|no|yes|actually|(?:what|how) about)\b`
/**
 * "It" after "is" and "it's" are let through, as in "is it raining". "This week" names a time and
 * points to nothing said before.
 */
const ANAPHORA = phrase`\b(?:(?<!is )it(?!'s)|he|she|they|him|her|them|his|their|the (?:same|other|former|latter)|else)\b|
  \b(?:this|that|these|those)\b(?! (?:morning|evening|week|weekend|month|year|season)\b)`
/**
 * Removed from the text before THREAD_DEICTIC looks at it, or "this week" would count as pointing
 * to the conversation. The global flag makes `replace` take out each one. With `test` it would
 * carry a position from one call to the next.
 */
const IDIOMATIC_DEICTIC =
  /\b(?:this (?:morning|evening|week|weekend|month|year|season)|(?:is|are) there|is it (?:raining|snowing|going to rain))\b/g
/**
 * Wider than ANAPHORA, and used only when there is a conversation: "the game" can then mean one
 * already mentioned.
 */
const THREAD_DEICTIC = phrase`\b(?:this|that|it|there|here|one|again|the (?:game|match|team|company|score))\b`
/**
 * Weather words that no "in", "for" or "at" follows, so no place is named.
 */
const BARE_WEATHER = phrase`\b(?:weather|forecast|temperature|rain(?:ing)?|snow(?:ing)?)\b(?!.*\b(?:in|for|at) )`
const INFORMATION_LEAD = phrase`^(?:what|what's|who|who's|when|where|which|how (?:much|many|did)|did|any)\b`
/**
 * Lets asks without a question mark or question word count as a search for information, such as
 * "ukraine headlines".
 */
const TOPIC_NOUN = phrase`\b(?:news|headlines|scores?|results|standings|rankings)\b`
/** "The latest on the launch" and "what happened today" may mean the user's own work, so they need a public subject. */
const TEMPORAL = phrase`\b(?:breaking|news|headlines|(?:latest|newest) version of (?!the\b))\b|
  \bcurrent (?:president|prime minister|ceo|champion|population|(?:price|record) (?:of|for)(?! the\b)|inflation|interest rate)\b|
  \b(?:markets?|elections?|weather)\b.*\b(?:today|yesterday|right now|recently|this (?:week|month|year))\b`
const WHEN = /today|yesterday|right now|now|recently|this (?:week|month|year)/
/** Each ends with its subject: "the latest in London" is public, "the latest in London sales" is not. */
const PUBLIC_SUBJECT = withCue(
  /happen|going on|latest|newest|did /i,
  phrase`\b(?:happen(?:ed|ing)|going on|latest) (?:in|on|from) (?:(?:the )?${EVENT} in )?${PLACE}(?: ${WHEN})?$|
  \blatest (?:in|on) the (?:${PLACE} )?${EVENT}(?: ${WHEN})?$|
  \bdid (?:amazon|apple|meta|microsoft|nintendo|nvidia|openai|samsung|sony|tesla) (?:announce|release|launch)\b|
  \b(?:latest|newest) (?:iphone|ipad|macbook)s?(?: (?:pro|air|mini|models?|come out|cost|called))*$|
  ^(?:what(?:'s| is| are) )?(?:the )?(?:latest|newest) (?:\S+ ){0,2}(?:phone|movie|film|album|episode|season)s?(?: (?:of|by) .+)?$`,
)
const COMPANY = phrase`\b(?:amazon|apple|boeing|google|lockheed|meta|microsoft|nintendo|nvidia|openai|samsung|sony|spacex|tesla)\b`
const NEWS_SUBJECT = phrase`\b(?:news|headlines|latest) (?:on|about|of) (?:the )?(.+)$`
/**
 * Built again from the sources with the global flag, so that `replace` removes every known name
 * and not just the first.
 */
const KNOWN_SUBJECTS = [PLACE, EVENT, COMPANY].map(({ source }) => new RegExp(source, 'gi'))

/** "The latest news on Sarah's pregnancy" is about somebody whom the user knows. */
function isNewsOfUnknown(text: string): boolean {
  // Without a subject the text is empty and the answer is false.
  const subject = NEWS_SUBJECT.exec(text)?.[1] ?? ''
  // Takes out the known names and looks for what is left. "News on Tesla and Ukraine" leaves " and
  // ", while "news about Henderson" keeps its capitalised name and counts as unknown.
  // Abbreviations in capitals, such as NATO, don't count, as a small letter must follow the
  // capital.
  return /['’]s\b|(?<!\p{L})\p{Lu}\p{Ll}/u.test(
    KNOWN_SUBJECTS.reduce((rest, known) => rest.replace(known, ''), subject),
  )
}

/** The user waits for a message, or has one: "any news?", "any news on Ben's visa?", "good news, it works" */
const AWAITED_NEWS = withCue(
  /news/i,
  phrase`^(?:(?:is|are) there )?any news(?: yet| today)?$|
  \b(?:good|great|bad|sad|happy) news\b(?! (?:in|from|today|stories)\b)|
  ^(?:(?:any|our|the|latest|what(?:'s| is)) )*(?:team|project|company|office|family) news(?: today)?$|
  \b(?:any|the) news (?:on|about) (?!${NEWS_TOPIC}|.*${EVENT})`,
)
/**
 * Covers elections and awards too, but only after "who won", with up to two words between, as in
 * "who won the 2020 election".
 */
const SPORTS = phrase`\b(?:who won (?:the )?(?:\S+ ){0,2}(?:elections?|referendum|oscars?|grammys?|nobel|pulitzer|eurovision|bundesliga|la liga|
  serie a|(?:us|french|australian|british) open|tour de france|stanley cup|ryder cup|masters|(?:champion|premier)ship)\b|standings|playoffs?|nba|nfl|mlb|nhl|premier league|champions league|world cup|
  super bowl|formula (?:1|one)|f1|grand prix|wimbledon|olympics)\b`
const ADOPTION_FACT = phrase`\b(?:how many (?:people|users|developers|companies) use|
  how many (?:users|subscribers|customers) does|market share)\b`
const NEEDS_MONTH = phrase`\b(?:latest|newest|breaking|news|headlines|recently|today|yesterday|last night|this (?:week|month))\b`
const NEEDS_YEAR = phrase`\b(?:current|this (?:year|season)|standings|rankings|playoffs?)\b`

/**
 * The first three fields matter only by being set: any truthy value rules the ask out.
 */
interface ResearchContext {
  follows?: unknown
  pendingConfirm?: unknown
  pointing?: unknown
  sit?: Pick<Situation, 'sessions' | 'thread'>
  location?: CoarseLocation | null
}

function stripPublicWebLead(text: string): string {
  // Straight apostrophes are needed before the patterns can find "what's".
  const plain = oneLine(text.normalize('NFKC').replace(/[‘’]/g, "'"))
  // Trims before and after "please" is removed, since the pattern wants it at the very end:
  // "latest news from ukraine, please!" first loses the "!", then the word, then the comma.
  const rest = trimEndChars(plain.replace(NAMED_LEAD, '').replace(PLAIN_LEAD, ''), '?!., ')
  return trimEndChars(rest.replace(/\bplease$/i, ''), '?!., ')
}

/**
 * Compares both the project's name and the last part of its folder. Names under four characters
 * are ignored, because they would turn up in ordinary asks.
 */
const matchesLocalSessionProject = (text: string, sessions: Situation['sessions']): boolean =>
  sessions
    .flatMap(({ project = '', cwd = '' }) => [project.trim(), lastSegment(cwd).trim()])
    .some((name) => name.length >= PROJECT_NAME_MIN && wholeWords(name).test(text))

/** Whether a web search can answer the ask without the screen, the user's data or an earlier ask. */
export function matchPublicWebResearchAsk(ask: string, context: ResearchContext): boolean {
  const { follows, pendingConfirm, pointing, sit, location } = context
  // Trimmed first, so a line break at the end does no harm while one inside rules the ask out. The
  // length must be 4 to 220 characters.
  const raw = ask.trim()
  if (raw.length < 4 || raw.length > 220 || raw.includes('\n')) return false
  // An open exchange, a pointed-at item or a time in the future gives the words a meaning that a
  // search would not have.
  if (follows || pendingConfirm || pointing || hasFutureScheduleCue(raw)) return false
  // These look at the raw ask, with its lead and capitals still in place.
  if (
    [
      ACTION_VERB,
      PERSONAL_OR_LOCAL,
      ONE_MATTER,
      NEWS_FROM_SENDER,
      MEDIA_PLAYBACK,
      EXPLANATION,
      LOCAL_SHOPPING,
    ].some((each) => each.test(raw))
  )
    return false
  const text = stripPublicWebLead(raw).toLowerCase()
  // A single word is too vague. Both forms are tested because removing the lead can bring a
  // follow-up word to the front: "hey jarn, and the score" becomes "and the score".
  if (
    !text.includes(' ') ||
    [FOLLOW_UP_LEAD, ANAPHORA, AWAITED_NEWS].some((each) => each.test(raw) || each.test(text))
  )
    return false
  // isNewsOfUnknown needs the raw ask, because it tells names by their capitals, which `text` has
  // lost.
  if (isNewsOfUnknown(raw) || (sit && matchesLocalSessionProject(text, sit.sessions))) return false
  if (sit?.thread.length && THREAD_DEICTIC.test(text.replace(IDIOMATIC_DEICTIC, ' '))) return false
  // Comes after the exclusions, so a price or weather ask must pass them as well. It also has to
  // come before BARE_WEATHER: "weather today" qualifies when the city is known and is turned down
  // otherwise.
  if (parseInstantWebFact(raw, location)) return true
  if (BARE_WEATHER.test(text)) return false
  const seeksInformation = raw.endsWith('?') || INFORMATION_LEAD.test(text) || TOPIC_NOUN.test(text)
  // "Who won the super bowl" qualifies by its question word together with the sports pattern. A
  // public subject alone is not enough, except for the usage figures, which are phrased as
  // questions already.
  const isPublic = [TEMPORAL, SPORTS, PUBLIC_SUBJECT].some((each) => each.test(text))
  return (seeksInformation && isPublic) || ADOPTION_FACT.test(text)
}

/** The query of a research ask, dated so that the search prefers recent pages. */
export function buildPublicWebSearchQuery(ask: string, nowMs: number): string {
  const query = stripPublicWebLead(ask).replace(/^the (?=(?:latest|newest|current|top)\b)/i, '')
  // Nothing is left when the ask was only a lead, such as "please". The ask itself then serves as
  // the query.
  if (!query) return cutCharsSafe(ask.trim(), QUERY_MAX)
  // A year from 2000 to 2099 in the query already dates it, and a clock that is not set would add
  // a wrong one.
  const needsDate = nowMs >= MIN_REAL_EPOCH_MS && !/\b20\d\d\b/.test(query)
  const month = NEEDS_MONTH.test(query) ? 'long' : undefined
  // Words such as "news" call for month and year, while "standings" calls for the year alone.
  if (!needsDate || !(month || NEEDS_YEAR.test(query))) return cutCharsSafe(query, QUERY_MAX)
  // In March 2025 "the latest news on tariffs" becomes "latest news on tariffs March 2025", and
  // "premier league standings" becomes "premier league standings 2025". The month follows the
  // computer's time zone. The date stands at the end, so the cut takes it before any word of the
  // ask.
  return cutCharsSafe(
    `${query} ${new Date(nowMs).toLocaleString('en-US', { month, year: 'numeric' })}`,
    QUERY_MAX,
  )
}
