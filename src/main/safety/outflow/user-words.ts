import { phrase, wholeWords } from '../../../shared/util/phrase-pattern.ts'
import { orderingPart } from '../orders/own-words.ts'
import {
  domainOf,
  isMapSite,
  isSearchSite,
  isTranslator,
  placeOf,
  SHARED_DOMAINS,
  sites,
  webAddress,
} from './places.ts'

/** A verb that gives an order. "Summarise this text" and "tell me what it says" order no message. */
const order = (verbs: RegExp) => phrase`
  (?:^|[,.;:!?()\n–—]|\b(?:and|then|to|please|you|just|jarn|also|now|I|we|let's|I'll|don't forget to)\b)\s*
  ${verbs}\b(?! (?:me|us)\b)`

/** Questions about an error, or whether something is true, want a search too. */
const SEARCHES = phrase`(?:
  ${order(phrase`(?:
    search|google|research|(?:do|run|try) a (?:\w+ )?search|look (?!at\b|for\b|like\b)(?:\S+ ){0,8}up|
    (?:find|check|see|look|ask)\b[^,.;!?\n]* (?:online|on (?:the (?:web|internet)|google)))`)}|
  \b(?:this|that|the|these|an) (?:\S+ )?(?:errors?|warnings?|exceptions?|crash(?:es)?)\b|
  \bfact-?check|\b(?:is|are) (?:this|that|it|these) (?:really )?(?:true|real|right|correct|legit|a scam)\b)`
const FINDS_WAY = phrase`\b(?:
  directions?|routes?|navigate|maps?|how far|how (?:do|can|would|should) (?:I|we) (?:get|go)|way to|
  how long .*\b(?:take|drive|walk|get|ride|travel)|where(?:'s| is| are)|
  (?:drive|walk|cycle|ride|travel|get|take me|bring me|bus|train|taxi|cab|uber) (?:me )?(?:to|there|home))\b`
const FINDS_STAY = phrase`\b(?:hotels?|hostels?|rooms?|apartments?|places? to (?:stay|eat)|restaurants?|tables?)\b`
const TELLS = order(phrase`(?:
  send|forward|reply|respond|answer|write|tell|ask|message|text|e-?mail|mail|dm|ping|invite|thank|remind|share|post|draft|
  say|wish|congratulate|apologi[sz]e|get back to|follow up|let \S+(?: \S+)? know)`)
const POSTS = order(phrase`(?:post|publish|tweet|share|comment|reply|announce)`)
const KEEPS = phrase`(?:add|put|write|copy|paste|insert|save|enter|type|note|move|log|fill|append|update|create|draft)`
const WRITES_DOCUMENT = order(phrase`(?:${KEEPS}|make|prepare|build|turn)\b.*\b(?:
  docs?|documents?|sheets?|spreadsheets?|tables?|slides?|presentations?|decks?|reports?|pages?|lists?|boards?|trackers?)`)
const PLANS = order(phrase`(?:
  (?:${KEEPS}|make|set up)\b.*\b(?:calendar|appointment|meeting|event|reminder)|schedule|invite|plan|block|book)`)
const REPORTS = order(phrase`(?:${KEEPS}|file|open|report|comment|raise|reply|close|review)\b.*\b
  (?:issues?|bugs?|tickets?|tasks?|cards?|prs?|(?:pull|merge) requests?|reviews?|comments?)`)
const MEETS = order(phrase`(?:join|dial in|call|open .*\b(?:meeting|call))`)

/** "Book me a room" is an order, although "tell me" is none. */
const FOR_USER = phrase`(?: (?:me|us)\b)?`
const PAYS = order(phrase`(?:
  pay|buy|purchase|order|book|reserve|rent|subscribe|renew|upgrade|donate|transfer|top up|tip|check out|
  (?:get|grab|cancel)\b.*)${FOR_USER}`)
const SUBMITS = order(phrase`(?:
  submit|publish|push|deploy|upload|release|merge|fill|complete|sign (?:(?:me|us) )?up|register${FOR_USER}|apply|book|
  check (?:me|us) in|rsvp|accept|decline|react|like|follow|schedule)`)

const CHANGES = order(phrase`(?:
  ${KEEPS}|delete|remove|erase|clear|clean|empty|trash|bin|discard|throw|get rid|tidy|sort|archive|rename|replace|overwrite|
  change|edit|fix|make|set|turn|run|execute|install|uninstall|start|stop|restart|kill|quit|close|launch|press|click|tap|
  drag|select|build|test|commit|forget|remember|allow|grant|trust|connect|disconnect|import|export|download|back up|restore|undo|reset)`)

/** The acts that may be meant, by the effect of the step that shows a card. */
const BY_EFFECT: Readonly<Record<string, RegExp[]>> = {
  send: [TELLS, POSTS, SUBMITS],
  publish: [TELLS, POSTS, SUBMITS, PAYS],
  money: [PAYS],
}
const ANY_EFFECT = [TELLS, POSTS, SUBMITS, PAYS, CHANGES]

/** What the user may order, and the sites where it is done. */
const ACTS: [RegExp, (url: URL) => boolean][] = [
  [SEARCHES, isSearchSite],
  [FINDS_WAY, isMapSite],
  [
    FINDS_STAY,
    sites('booking.com airbnb.com hotels.com expedia.com tripadvisor.com yelp.com opentable.com thefork.com'),
  ],
  [order(/translate/), isTranslator],
  [order(/ask/), sites('gemini.google.com copilot.microsoft.com')],
  [
    TELLS,
    sites(`mail.google.com outlook.com outlook.live.com outlook.office.com outlook.office365.com mail.yahoo.com
      mail.proton.me icloud.com/mail app.fastmail.com slack.com discord.com whatsapp.com wa.me telegram.org t.me messenger.com
      teams.microsoft.com chat.google.com`),
  ],
  [
    POSTS,
    sites(`x.com twitter.com linkedin.com facebook.com instagram.com reddit.com bsky.app threads.net
      news.ycombinator.com`),
  ],
  [
    WRITES_DOCUMENT,
    sites(`docs.google.com/(?:document|spreadsheets|presentation) sheets.google.com keep.google.com notion.so
      notion.com airtable.com coda.io officeapps.live.com office.com sharepoint.com excel.cloud.microsoft evernote.com
      miro.com`),
  ],
  [
    PLANS,
    sites('calendar.google.com outlook.live.com/calendar outlook.office.com/calendar icloud.com/calendar'),
  ],
  [
    REPORTS,
    sites(`github.com gitlab.com bitbucket.org linear.app atlassian.net trello.com app.asana.com todoist.com
      clickup.com monday.com`),
  ],
  [
    MEETS,
    sites(`zoom.us meet.google.com teams.microsoft.com teams.live.com webex.com whereby.com meet.jit.si`),
  ],
]

/** "Write a summary of what it says here" puts nothing there. */
const WITHIN_ORDER = phrase`(?:(?!\b(?:then|of|about|what|and (?:tell|summar|read|open|check|look|see|explain|say|give|show|find))\b)[^,.;!?\n])*`
const FIELD = phrase`(?:it|this|that|(?:(?:the|this|that|my) )?(?:\S+ )?(?:form|fields?|box(?:es)?|chat|thread|message|reply|comment|editor))`
/** These put text into the page in front. */
const INTO_PAGE = order(phrase`(?:
  fill|complete (?:it|this|that|the)|sign (?:(?:me|us) )?up|register${FOR_USER}|apply|check (?:me|us) (?:in|out)|
  rsvp|submit|(?:book|reserve|order|buy)${FOR_USER}|(?:${KEEPS}|use|upload)${WITHIN_ORDER}\b(?:here|there|(?:into|onto) ${FIELD})|
  (?:enter|type|put|paste|use|upload)${WITHIN_ORDER}\b(?:in|on|to) ${FIELD}|
  enter (?:my|our)(?: (?!(?:in|into|on|onto|to|at)\b)[\w-]+){1,4}(?=\s*(?:$|[,.;!?]|and\b)))`)
/** "What do I have to fill in here?", "do I need to sign up?" */
const WANTS_TO_KNOW = phrase`\b(?:
  (?:what|how|where|why) (?:do|must|should|can) (?:I|we|you)|(?:do|must|should) (?:I|we)|how to|what happens (?:if|when))\b[^,.;!?\n]*`

const WITHIN_CLAUSE = phrase`(?:(?!\b(?:and|then|from|of|about)\b)[^,.;!?\n])*`
/** What stands before the name of a place that receives something: "add it to Notion", "ask ChatGPT". */
const TOWARDS = phrase`(?:\b(?:
  (?:add|put|write|copy|paste|insert|save|enter|type|append|send|forward|submit|upload|post|export|import|report)\b
    ${WITHIN_CLAUSE}\b(?:to|into)|
  (?:add|put|write|paste|save|enter|type) (?:it|this|that|them)(?: all)?(?: down)? in|
  (?:post|publish|share|upload|comment|reply|register|apply|sign up|fill)\b${WITHIN_CLAUSE}\b(?:on|at|with)|
  ask) (?:the |my |our )?)$`
const MIN_NAME = 3

/** What the user said, and the address of the page that was in front. */
export interface Said {
  text: string
  page?: string
}

function namesOf(to: string): string[] {
  const url = webAddress(to)
  if (!url) return [to]
  const domain = domainOf(url)
  // "My Google calendar" names no form that somebody else has made there.
  if (SHARED_DOMAINS.includes(domain)) return []
  const name = domain.split('.', 1)[0]!
  return [domain, name, name.replaceAll('-', ' ')]
}

function isNamed(name: string, said: string): boolean {
  const at = name.length < MIN_NAME ? -1 : said.search(wholeWords(name))
  return at >= 0 && TOWARDS.test(said.slice(0, at))
}

/** "Is there an issue on GitHub about this?" */
export const isMentioned = (name: string, { text }: Said): boolean =>
  name.length >= MIN_NAME && wholeWords(name).test(orderingPart(text))

export const isOrderedSearch = ({ text }: Said): boolean => SEARCHES.test(orderingPart(text))

/** Whether the user's words name an act of this effect. A step whose plan calls it a read may turn out to be any. */
export const namesEffect = (effect: string, { text }: Said): boolean =>
  (BY_EFFECT[effect] ?? ANY_EFFECT).some((act) => act.test(orderingPart(text)))

/** Whether the user's words order an act that brings text to this place, given by its address or name. */
export function isOrdered(to: string, { text, page }: Said): boolean {
  const said = orderingPart(text)
  const url = webAddress(to)
  if (url && ACTS.some(([act, isPlace]) => isPlace(url) && act.test(said))) return true
  if (url && page && placeOf(page) === placeOf(to) && INTO_PAGE.test(said.replace(WANTS_TO_KNOW, ' ')))
    return true
  return namesOf(to).some((name) => isNamed(name, said))
}
