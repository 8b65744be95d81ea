import { phrase, wholeWords } from '../../../shared/util/phrase-pattern.ts'
import { orderingPart } from '../orders/own-words.ts'
import {
  anyWord,
  englishOrder,
  englishVerbs,
  type OrderKind,
  ordersAct,
  ordersInOther,
  ordersTo,
} from '../orders/verbs.ts'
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

/** Whether the words order something of these kinds, with one of the nouns behind an English verb. */
function ordersWith(kinds: readonly OrderKind[], nouns: string, others: string) {
  const verbs = kinds.map(englishVerbs).join('|')
  const english = englishOrder(String.raw`(?:${verbs})\b.*\b(?:${nouns})`)
  const inOthers = anyWord(others)
  return (said: string) =>
    english.test(said) || (inOthers.test(said) && kinds.some((kind) => ordersInOther(kind, said)))
}

/** Questions about an error, or whether something is true, want a search too. */
const WANTS_SEARCH = phrase`
  \b(?:this|that|the|these|an) (?:\S+ )?(?:errors?|warnings?|exceptions?|crash(?:es)?)\b|
  \bfact-?check|\b(?:is|are) (?:this|that|it|these) (?:really )?(?:true|real|right|correct|legit|a scam)\b`
const searches = (said: string) => WANTS_SEARCH.test(said) || ordersTo('search', said)
const FINDS_WAY = phrase`\b(?:
  directions?|routes?|navigate|maps?|how far|how (?:do|can|would|should) (?:I|we) (?:get|go)|way to|
  how long .*\b(?:take|drive|walk|get|ride|travel)|where(?:'s| is| are)|
  (?:drive|walk|cycle|ride|travel|get|take me|bring me|bus|train|taxi|cab|uber) (?:me )?(?:to|there|home))\b`
const FINDS_WAY_IN_OTHERS = anyWord(
  `wo (?:ist|sind|liegt|finde)|wie (?:komme|kommen|weit)|wegbeschreibung|où (?:est|sont|se trouve)|comment (?:aller|on va)|itinéraire|
  dónde (?:está|están|queda)|cómo (?:llego|llegar|se llega)|dov'è|dove (?:si trova|sono)|come (?:arrivo|si arriva|ci arrivo)|
  onde (?:fica|está|é)|como (?:chego|chegar)`,
)
const FINDS_STAY = phrase`\b(?:hotels?|hostels?|rooms?|apartments?|places? to (?:stay|eat)|restaurants?|tables?)\b`
const writesDocument = ordersWith(
  ['put', 'change'],
  'docs?|documents?|sheets?|spreadsheets?|tables?|slides?|presentations?|decks?|reports?|pages?|lists?|boards?|trackers?',
  String.raw`docs?|sheets?|notion|dokument\p{L}*|tabellen?|listen?|präsentation\p{L}*|bericht\p{L}*|documents?|tableaux?|tableur|listes?|rapports?|
  documentos?|tablas?|hojas?|listas?|informes?|document[oi]|tabell[ae]|fogli[o]?|list[ae]|planilhas?|relatórios?`,
)
const plansInCalendar = ordersWith(
  ['put', 'change'],
  'calendar|appointment|meeting|event|reminder',
  String.raw`kalender|termin\p{L}*|treffen|calendrier|agenda|rendez-vous|réunion|calendario|citas?|reunión|eventos?|appuntament[oi]|riunione|
  calendário|compromissos?|reunião`,
)
const PLANS = englishOrder('schedule|invite|plan|block|book')
const reports = ordersWith(
  ['put', 'post', 'submit'],
  'issues?|bugs?|tickets?|tasks?|cards?|prs?|(?:pull|merge) requests?|reviews?|comments?',
  String.raw`issues?|bugs?|tickets?|pull requests?|aufgaben?|kommentar\p{L}*|fehlerbericht|tâches?|commentaires?|tareas?|comentarios?|
  attività|comment[oi]|tarefas?|comentários?`,
)
const REPORTS = englishOrder(
  String.raw`(?:file|open|report|raise|close|review)\b.*\b(?:issues?|bugs?|tickets?|tasks?|cards?|prs?|(?:pull|merge) requests?|reviews?|comments?)`,
)
const MEETS = englishOrder(String.raw`join|dial in|call|open .*\b(?:meeting|call)`)
const MEETS_IN_OTHERS = anyWord(
  String.raw`tritt|beitreten|ruf\p{L}*|rejoin\p{L}*|appel\p{L}*|únete|unirme|llam\p{L}*|unisciti|partecip\p{L}*|chiam\p{L}*|entr[ae]\p{L}*|lig(?:a|ue|ar)`,
)

/** The kinds of order that may be meant, by the effect of the step that shows a card. */
const BY_EFFECT: Readonly<Record<string, readonly OrderKind[]>> = {
  send: ['tell', 'post', 'submit'],
  publish: ['tell', 'post', 'submit', 'pay'],
  money: ['pay'],
}

const ASKS = englishOrder('ask')

type IsOrder = (said: string) => boolean

/** What the user may order, and the sites where it is done. */
const ACTS: [IsOrder, (url: URL) => boolean][] = [
  [searches, isSearchSite],
  [(said) => FINDS_WAY.test(said) || FINDS_WAY_IN_OTHERS.test(said), isMapSite],
  [
    (said) => FINDS_STAY.test(said),
    sites('booking.com airbnb.com hotels.com expedia.com tripadvisor.com yelp.com opentable.com thefork.com'),
  ],
  [(said) => ordersTo('translate', said), isTranslator],
  [(said) => ASKS.test(said), sites('gemini.google.com copilot.microsoft.com')],
  [
    (said) => ordersTo('tell', said),
    sites(`mail.google.com outlook.com outlook.live.com outlook.office.com outlook.office365.com mail.yahoo.com
      mail.proton.me icloud.com/mail app.fastmail.com slack.com discord.com whatsapp.com wa.me telegram.org t.me messenger.com
      teams.microsoft.com chat.google.com`),
  ],
  [
    (said) => ordersTo('post', said),
    sites(`x.com twitter.com linkedin.com facebook.com instagram.com reddit.com bsky.app threads.net
      news.ycombinator.com`),
  ],
  [
    writesDocument,
    sites(`docs.google.com/(?:document|spreadsheets|presentation) sheets.google.com keep.google.com notion.so
      notion.com airtable.com coda.io officeapps.live.com office.com sharepoint.com excel.cloud.microsoft evernote.com
      miro.com`),
  ],
  [
    (said) => PLANS.test(said) || plansInCalendar(said),
    sites('calendar.google.com outlook.live.com/calendar outlook.office.com/calendar icloud.com/calendar'),
  ],
  [
    (said) => REPORTS.test(said) || reports(said),
    sites(`github.com gitlab.com bitbucket.org linear.app atlassian.net trello.com app.asana.com todoist.com
      clickup.com monday.com`),
  ],
  [
    (said) => MEETS.test(said) || MEETS_IN_OTHERS.test(said),
    sites(`zoom.us meet.google.com teams.microsoft.com teams.live.com webex.com whereby.com meet.jit.si`),
  ],
]

const PUT = new RegExp(`(?:${englishVerbs('put')})`)
/** "Book me a room" is an order, although "tell me" is none. */
const FOR_USER = phrase`(?: (?:me|us)\b)?`
/** "Write a summary of what it says here" puts nothing there. */
const WITHIN_ORDER = phrase`(?:(?!\b(?:then|of|about|what|and (?:tell|summar|read|open|check|look|see|explain|say|give|show|find))\b)[^,.;!?\n])*`
const FIELD = phrase`(?:it|this|that|(?:(?:the|this|that|my) )?(?:\S+ )?(?:form|fields?|box(?:es)?|chat|thread|message|reply|comment|editor))`
/** These put text into the page in front. */
const INTO_PAGE = englishOrder(
  phrase`(?:
  fill|complete (?:it|this|that|the)|sign (?:(?:me|us) )?up|register${FOR_USER}|apply|check (?:me|us) (?:in|out)|
  rsvp|submit|(?:book|reserve|order|buy)${FOR_USER}|(?:${PUT}|use|upload)${WITHIN_ORDER}\b(?:here|there|(?:into|onto) ${FIELD})|
  (?:enter|type|put|paste|use|upload)${WITHIN_ORDER}\b(?:in|on|to) ${FIELD}|
  enter (?:my|our)(?: (?!(?:in|into|on|onto|to|at)\b)[\w-]+){1,4}(?=\s*(?:$|[,.;!?]|and\b)))`.source,
)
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

export const isOrderedSearch = ({ text }: Said): boolean => searches(orderingPart(text))

/** Whether the user's words name an act of this effect. A step whose plan calls it a read may turn out to be any. */
export const namesEffect = (effect: string, { text }: Said): boolean =>
  BY_EFFECT[effect]?.some((kind) => ordersTo(kind, orderingPart(text))) ?? ordersAct(orderingPart(text))

/** Whether the user's words order an act that brings text to this place, given by its address or name. */
export function isOrdered(to: string, { text, page }: Said): boolean {
  const said = orderingPart(text)
  const url = webAddress(to)
  if (url && ACTS.some(([isOrder, isPlace]) => isPlace(url) && isOrder(said))) return true
  if (url && page && placeOf(page) === placeOf(to) && INTO_PAGE.test(said.replace(WANTS_TO_KNOW, ' ')))
    return true
  return namesOf(to).some((name) => isNamed(name, said))
}
