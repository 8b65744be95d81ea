/*
 * Sorts a question about the user's own data into one domain, such as calendar or billing, with a
 * noun for it and sometimes a service. The normalised ask must look like a question and not like a
 * how-to or a request to act. Domain patterns then run in a fixed order and the first match wins,
 * so moving a check changes the answer for asks that fit several domains. Null means that the ask
 * belongs to none of them.
 */
import { phrase, wholeWords } from '../../../shared/util/phrase-pattern.ts'
import { normalizeConnectorAsk } from './connectors/detect.ts'

interface Service {
  id: string
  name: string
}

export interface PersonalDataAsk {
  domain: 'call' | 'calendar' | 'email' | 'messages' | 'billing' | 'files'
  service?: Service
  /** What is asked about, such as "Slack messages". */
  noun: string
  /** What can be answered about a billed service without the user's account. */
  publicQuestion?: string
}

const MAX_ASK_CHARS = 400

const QUESTION_RE = phrase`
  ^(?:what(?:'s)?|which|who|when(?:'s)?|where(?:'s)?|why|how(?:'s)?|is|are|was|were|did|do|does|has|have|am|any|anything|
  show|tell me|check|find|list|read|summari[sz]e|catch me up|look up)\b`
const NOT_LOOKUP_RE = phrase`\b(?:how (?:do|can|should|would) (?:i|we|you)|how to|should i|(?:and|then) (?:send|reply|delete|cancel|pay|move))\b`
const ABOUT_THE_THING_RE = phrase`^what(?:'s| is| are) an? |\b(?:best|alternatives?|difference between|settings?|shortcut)\b`
/**
 * The "me" of "tell me" or "show me" doesn't make the data the user's own, so "show me the
 * calendar" is not counted as first person.
 */
const FIRST_PERSON_RE = phrase`\b(?:i|my|mine|we|our|us|(?<!\b(?:tell|show) )me)\b`

const CALL_RE = phrase`
  \b(?:(?:on|in|from|during|of) (?:the|my|our|that|today's|yesterday's) (?:\w+ ){0,2}call|
  (?:call|meeting) (?:notes|recording|transcript|summary)|(?:last|latest) call with)\b`
const CALENDAR_RE = phrase`\b(?:calendar|schedule|agenda|meetings?|appointments?|am i (?:free|busy)|do i have (?:on )?(?:today|tomorrow))\b`
const EMAIL_RE = phrase`\b(?:e-?mails?|e-?mailed|inbox|g?mail)\b(?! address)`
const MESSAGES_RE = phrase`\b(?:messages?|messaged|dms?|texts?|texted|mentions?|threads?|said|say|posted|unread)\b`
/**
 * Naming such a place stands in for a first-person word: "what was said in slack" is taken as a
 * question about messages.
 */
const MESSAGES_PLACE_RE = phrase`\b(?:in|on) (?:slack|discord|teams|whatsapp|telegram|the \S+ channel)\b|\s#[a-z]`
const BILLING_RE = phrase`\b(?:bills?|billing|billed|invoices?|charged|pay(?:ing)?|spend(?:ing)?|spent|subscription|owe)\b`
const REVENUE_RE = phrase`\b(?:revenue|mrr|arr|sales|churn|payouts?|paying customers|(?:did|have) we (?:make|made|earn|earned))\b`
const FILES_RE = phrase`
  \b(?:my|our) (?:\w+ ){0,2}(?:files?|documents?|pdfs?|spreadsheets?|downloads|screenshots?|decks?)\b|
  \b(?:files?|documents?|pdfs?|spreadsheets?) (?:that |did )?i (?:\w+ )?(?:saved?|download(?:ed)?|edit(?:ed)?|made|wrote)\b`

const STRIPE = { id: 'stripe', name: 'Stripe' }
/** Services that people have a bill or messages with, whether or not they can be connected. */
const NAMED_SERVICES =
  'Slack,Discord,WhatsApp,Telegram,AWS,Vercel,Supabase,OpenAI,Anthropic,GitHub,Netlify,Cloudflare,Heroku,Figma,Notion,Netflix,Spotify'
    .split(',')
    .map((name) => ({ id: name.toLowerCase(), name }))

function serviceIn(text: string, services: readonly Service[]): Service | undefined {
  // The order of the list decides, not the order in the text. The substring test comes first so
  // that a whole-word pattern is built only for names that the text contains.
  const service = services.find(
    ({ name }) => text.includes(name.toLowerCase()) && wholeWords(name).test(text),
  )
  return service && { id: service.id, name: service.name }
}

const numbersOf = (service: Service): PersonalDataAsk => ({
  domain: 'billing',
  service,
  noun: `${service.name} numbers`,
})

/**
 * Unlike `numbersOf`, this adds a question about public prices, which needs no account.
 */
function billOf(service: Service): PersonalDataAsk {
  const publicQuestion = `What are ${service.name}'s current pricing plans?`
  return { domain: 'billing', service, noun: `${service.name} bill`, publicQuestion }
}

/** Reads a question that only the user's own calls, calendar, mail, messages, bills or files can answer. */
export function classifyPersonalDataAsk(
  ask: string,
  catalog: readonly Service[] = [],
): PersonalDataAsk | null {
  const text = normalizeConnectorAsk(ask)
  if (text.length > MAX_ASK_CHARS || !QUESTION_RE.test(text)) return null
  if (NOT_LOOKUP_RE.test(text) || ABOUT_THE_THING_RE.test(text)) return null
  const mine = FIRST_PERSON_RE.test(text)
  const named = serviceIn(text, NAMED_SERVICES)

  // Calls come before messages: "what did we say on the call" also has a first-person word and
  // "say", and would otherwise be read as messages.
  if (CALL_RE.test(text)) return { domain: 'call', noun: 'call' }
  if (mine && CALENDAR_RE.test(text)) return { domain: 'calendar', noun: 'calendar' }
  if (mine && EMAIL_RE.test(text)) return { domain: 'email', noun: 'email' }
  if ((mine || MESSAGES_PLACE_RE.test(text)) && MESSAGES_RE.test(text))
    return {
      domain: 'messages',
      ...(named && { service: named }),
      noun: named ? `${named.name} messages` : 'messages',
    }

  const listed = serviceIn(text, catalog)
  // A service from the fixed list wins over one from the catalog: "how much did i spend on vercel"
  // gives "Vercel bill" with a public question, while a service found only in the catalog gives
  // its numbers.
  if (mine && BILLING_RE.test(text))
    return named ? billOf(named) : listed ? numbersOf(listed) : { domain: 'billing', noun: 'billing' }
  // With no service named, "how much revenue did we make" falls back to Stripe.
  if (/\b(?:our|my|we)\b/.test(text) && REVENUE_RE.test(text)) return numbersOf(named ?? listed ?? STRIPE)
  // `mine` isn't needed here, as both halves of the pattern contain "my", "our" or "i".
  return FILES_RE.test(text) ? { domain: 'files', noun: 'files' } : null
}
