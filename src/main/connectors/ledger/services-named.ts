/*
 * Tells whether an ask uses a word as a service's name or as plain English, since names like
 * Linear or Close are both. servicesNamedIn tries each service's spoken name and its id through
 * namesService, which accepts two shapes: the name before a thing people keep in services, or the
 * name after a word of place or search. The word lists are regular expression pieces joined into
 * those shapes.
 */
import { PROGRAM_PART } from '../../../shared/connectors/program-part.ts'
import { escapeRegExp } from '../../../shared/util/phrase-pattern.ts'
import { wordSet } from '../../../shared/util/words.ts'

/**
 * Splits at white space, so an entry of two words must spell its gap as \s+, as "pull\s+requests?"
 * does.
 */
const oneOf = (words: string) => `(?:${words.trim().split(/\s+/).join('|')})`

/** What people have in services: "my Linear issues", "Stripe's latest payments". */
const SERVICE_OBJECT = oneOf(`
  accounts? activity alerts? analytics apps? balances? bills? boards? bookings? branch(?:es)? bugs? builds? calendars?
  campaigns? cards? channels? charges? chats? checks? clients? comments? commits? companies company contacts? conversations?
  crash(?:es)? customers? cycles? dashboards? data databases? deals? deployments? designs? disputes? docs? documents? domains?
  drafts? emails? entries entry epics? errors? estimates? events? exceptions? expenses? feedback files? folders? forms?
  inbox incidents? invoices? issues? leads? links? lists? logs? mails? meetings? members? messages? milestones? notes?
  notifications? orders? pages? payments? payouts? pipelines? posts? products? projects? prs? pull\\s+requests? queries
  query quotes? records? refunds? releases? reminders? reports? repos? repositories repository responses? revenue reviews?
  rows? sales schedules? sheets? sites? spaces? sprints? stories story subscribers? subscriptions? surveys? tables? tasks?
  teams? templates? threads? tickets? todos? transactions? usage users? views? wikis? workspaces?`)
const PLACE_LEAD = oneOf(
  'in inside into on onto from to at via using through with within across check ask search open',
)
/** After these the word is no name: "in linear order", "on monday morning", "to close the window". */
const PLAIN_WORD_NEXT = oneOf(`
  a an the this that these those it its my our your his her their all every each up down off out of
  morning afternoon evening night noon mornings afternoons evenings nights at next week
  order time algebra regression fashion scale progression equation motion feet metres? meters? miles? root inch(?:es)?
  brackets? numbers? door line row page desk side shape`)
/** The sources of this computer have names that any goal can hold: "copy the files into the project". */
const ORDINARY_NAMES = wordSet('calendar contacts files mail maps messages music notes')
/**
 * Counts letters and digits of any script as part of a word, so "collinear issue" does not name
 * Linear. The \p classes need the "u" flag.
 */
const EDGE = ['(?<![\\p{L}\\p{N}])', '(?![\\p{L}\\p{N}])'] as const

function namesService(ask: string, word: string): boolean {
  // Curly apostrophes become straight ones, so that the 's in the first pattern matches both.
  const text = ask.toLowerCase().replace(/[‘’]/g, "'")
  const name = escapeRegExp(word.toLowerCase())
  const [start, end] = EDGE
  return [
    `${start}${name}(?:'s)?\\s+(?:(?:open|latest|recent|new)\\s+)?${SERVICE_OBJECT}${end}`,
    `${start}${PLACE_LEAD}\\s+(?:(?:my|our|the)\\s+)?${name}${end}(?!\\s+(?:${PLAIN_WORD_NEXT}|${PROGRAM_PART.source})${end})`,
  ].some((pattern) => new RegExp(pattern, 'u').test(text))
}

export interface NamedService {
  service: string
  /** The spoken name. */
  name: string
}

/** The services that an ask names as services, each once. */
export function servicesNamedIn(ask: string, services: readonly NamedService[]): NamedService[] {
  if (!ask.trim()) return []
  const byId = new Map<string, NamedService>()
  // The result follows the order of the list, not of the ask. An id is taken once it matches, so a
  // second entry with the same id but another name still gets its try.
  for (const each of services)
    if (
      !byId.has(each.service) &&
      !ORDINARY_NAMES.has(each.service) &&
      (namesService(ask, each.name) || namesService(ask, each.service))
    )
      byId.set(each.service, each)
  return [...byId.values()]
}
