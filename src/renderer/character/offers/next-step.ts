/*
 * Picks the one offer that may follow an answer and adds its question to the text. An offer sent
 * by the server wins if it passes the checks on its form. Otherwise a small catalogue matches the
 * user's own words, but only when the answer rests on the user's data and has some length.
 * Catalogue asks quote the user and start with "in the background:", so they are dropped when no
 * background work can be taken on.
 */
import { askUserWords } from '../../../shared/asks/display-title.ts'
import { asObject, textOr } from '../../../shared/util/json.ts'
import { oneLine } from '../../../shared/util/one-line.ts'
import { capitalised } from '../../../shared/util/words.ts'
import { isExplicitBackgroundDelegation } from '../ask-kinds/background/marker.ts'
import type { NextStepOffer } from '../task/guide-state.ts'

export const MAX_ASK_CHARS = 200
const MAX_LINE_WORDS = 16
const MIN_ANSWER_CHARS = 40
const MIN_QUOTE_CHARS = 12
const ANSWER_ROUTES: readonly string[] = [
  'teach',
  'chat',
  'connector',
  'loop:answer',
  'loop:explain',
  'loop:research',
  'loop:show_how',
]

const TRACKER_RE = /\b(linear|jira|asana|trello|github|gitlab|clickup)\b/i
const ITEMS_RE = /\b(issues|tickets|tasks|bugs|cards)\b/i
const ANALYTICS_RE =
  /\b(bounce rate|conversion rate|page ?views|(?:site|web) traffic|visitors|retention|analytics)\b/i
const ERRORS_RE =
  /\b(?:top|latest|recent|new|production|prod|sentry|unresolved)\b.{0,20}\b(?:errors|exceptions|crashes)\b/i

/** They read the user's own trackers, figures and logs. "The new exceptions in tax law" come from elsewhere. */
const DATA_TOOLS = new Set(['service', 'projects', 'run', 'session', 'look', 'files'])

export interface NextStepRequest {
  ask: string
  answer: string
  route: string
  /** The tools that the answer rests on. */
  tools?: readonly string[]
  brief?: boolean
  /** A demonstration that the answer offers instead. */
  demoAsk?: string
  canBackground: boolean
  declinedLast: boolean
  server?: unknown
}

/**
 * Accepts an ask of 3 to 200 characters with a line of at most 16 words that ends in a question
 * mark. Anything else gives null, so the caller can still try the catalogue.
 */
export function parseServerNextStep(value: unknown): NextStepOffer | null {
  const offer = asObject(value)
  const ask = oneLine(textOr(offer?.ask, ''))
  const line = oneLine(textOr(offer?.line, ''))
  const fits = ask.length >= 3 && ask.length <= MAX_ASK_CHARS && line.split(' ').length <= MAX_LINE_WORDS
  return fits && line.endsWith('?') ? { ask, line } : null
}

/** Quotes as much of the user's ask as fits between two texts. */
function fitAsk(before: string, quote: string, after: string): string | null {
  // The 2 is for the quotation marks. For the errors offer, the text before takes 57 characters
  // and the text after 18, which leaves 200 - 57 - 18 - 2 = 123 for the quote.
  const room = MAX_ASK_CHARS - before.length - after.length - 2
  if (room < MIN_QUOTE_CHARS) return null
  const cut = quote.slice(0, room)
  const space = cut.lastIndexOf(' ')
  // A quote that was cut ends at its last space, unless that would leave fewer than 12 characters;
  // then it is cut inside a word.
  return `${before}"${quote.length > room && space >= MIN_QUOTE_CHARS ? cut.slice(0, space) : cut}"${after}`
}

/**
 * Double quotes go because `fitAsk` puts its own around the text, and end marks go because the
 * sentence continues after the quote.
 */
const cleanAsk = (ask: string) =>
  askUserWords(ask)
    .replace(/["“”]/g, '')
    .replace(/[\s.!?]+$/, '')

function catalogOffer(userAsk: string): NextStepOffer | null {
  const quote = cleanAsk(userAsk)
  function offer(line: string, before: string, after: string): NextStepOffer | null {
    const ask = fitAsk(`in the background: ${before}`, quote, after)
    return ask ? { ask, line } : null
  }

  // The order of the checks decides when several match: a tracker named together with its items
  // comes before analytics, and analytics before errors. A tracker without items, or items without
  // a tracker, moves on to the next check.
  const tracker = TRACKER_RE.exec(quote)?.[1]?.toLowerCase()
  const items = ITEMS_RE.exec(quote)?.[1]?.toLowerCase()
  if (tracker && items) {
    const name = capitalised(tracker)
    return offer(
      'Want me to work through them in the background?',
      `go through the ${name} ${items} I asked about (`,
      ') and work out what each one needs',
    )
  }
  const numbers = ANALYTICS_RE.exec(quote)?.[1]
  if (numbers) {
    const isBounce = /bounce/i.test(numbers)
    return offer(
      `Want me to dig into what's ${isBounce ? 'driving the bounce rate' : 'behind these numbers'}?`,
      `investigate ${isBounce ? 'the bounce rate' : 'the numbers'} from my ask `,
      ' using the analytics data and suggest concrete improvements',
    )
  }
  if (!ERRORS_RE.test(quote)) return null
  return offer(
    'Want me to dig into the top one?',
    'investigate the top error from my ask ',
    ' and propose a fix',
  )
}

export function nextStepOfferFor(request: NextStepRequest): NextStepOffer | null {
  const { declinedLast, demoAsk, brief, route, canBackground, tools = [] } = request
  if (declinedLast || demoAsk?.trim() || brief || !ANSWER_ROUTES.includes(route)) return null
  // The connector route counts as the user's data even when no tools are listed.
  const isOnData = route === 'connector' || tools.some((tool) => DATA_TOOLS.has(tool))
  const hasSubstance = isOnData && request.answer.trim().length >= MIN_ANSWER_CHARS
  // The length of the answer limits only the catalogue, so a server offer may follow an answer as
  // short as "Three."
  const offer = parseServerNextStep(request.server) ?? (hasSubstance ? catalogOffer(request.ask) : null)
  return offer && (canBackground || !isExplicitBackgroundDelegation(offer.ask)) ? offer : null
}

/**
 * A text that already holds the question is returned as it is, and an empty text gives the
 * question alone, without a separator.
 */
export const withNextStepLine = (text: string, offer: NextStepOffer | null, separator = '\n\n') =>
  !offer || text.includes(offer.line) ? text : [text, offer.line].filter(Boolean).join(separator)
