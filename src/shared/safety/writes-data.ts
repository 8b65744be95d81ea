import type { ReadCallRule } from '../connectors/catalog-entry.ts'
import type { JsonObject } from '../util/json.ts'
import { wordSet } from '../util/words.ts'

export interface ConnectorToolFacts {
  /** The namespaced name. */
  name: string
  /** The name that the tool's own server uses. */
  mcpName?: string
  /** The id of the service that the tool belongs to. */
  service?: string
  write?: boolean
  /** Present when one of the arguments decides whether a call writes. */
  readCall?: ReadCallRule
  destructiveHint?: boolean
  readOnlyHint?: boolean
}

const ALWAYS_WRITE = wordSet(
  'create update delete remove destroy drop truncate purge write insert upsert edit modify rename send publish upload invite revoke grant',
)
const SLACK_ALWAYS_WRITE = wordSet('post reply schedule add set join leave kick archive pin react')
const NOTION_ALWAYS_WRITE = wordSet('append move duplicate archive restore trash patch add')
const CHANGE_VERBS = wordSet(
  'add apply cancel capture change confirm finalize make pause pay resume set void',
)
const MONEY_OBJECTS = wordSet(
  'payment charge refund invoice subscription payout transfer price coupon order billing card plan dispute',
)

const READ_VERBS = wordSet('get list search read fetch find query describe show count lookup view retrieve')
const WRITE_VERBS = wordSet(
  `create update upsert delete remove insert set add write execute exec run eval modify edit move rename patch put post
  send publish invoke call trigger start stop apply import upload save commit push deploy`,
)
/** Verbs before a word that is a noun then, as in "mark_as_read", "archive_list" and "reset_view". */
const CHANGES_WHAT_IS_READ: readonly ReadonlySet<string>[] = [
  ALWAYS_WRITE,
  SLACK_ALWAYS_WRITE,
  NOTION_ALWAYS_WRITE,
  CHANGE_VERBS,
  wordSet('mark reset clear close toggle share star subscribe lock switch merge assign approve'),
]
const METHOD_NAME = /^[a-z]\w{0,63}$/i

/** Splits snake case, kebab case and camel case into lower-case words. */
const nameTokens = (name: string): string[] =>
  name
    .replace(/([a-z\d])([A-Z])/g, '$1 $2')
    .toLowerCase()
    .match(/[a-z\d]+/g) ?? []

const belongsTo = (tool: ConnectorToolFacts, service: string): boolean =>
  nameTokens(tool.service ?? tool.name)[0] === service

/** Also splits between letters and digits. */
const wordsOf = (name: string): string[] => name.toLowerCase().match(/[a-z]+|\d+/g) ?? []

/** Whether a tool's name alone marks it as a read. A server that the user added could call any tool read-only. */
export function untrustedServerToolReads(name: string): boolean {
  const words = wordsOf(name.replace(/([a-z\d])([A-Z])/g, '$1_$2'))
  const verb = words.findIndex((word) => READ_VERBS.has(word))
  // In "jira_get_issue" the service stands before the verb, and in "close_search" another verb.
  const isOtherVerb = (word: string) => CHANGES_WHAT_IS_READ.some((verbs) => verbs.has(word))
  return (
    verb >= 0 &&
    !words.slice(0, verb).some(isOtherVerb) &&
    ![...words, ...wordsOf(name)].some((word) => WRITE_VERBS.has(word))
  )
}

function methodWrites({ methodArg }: ReadCallRule, args: JsonObject): boolean {
  const method = args[methodArg]
  if (typeof method !== 'string' || !METHOD_NAME.test(method)) return true
  const name = method.replace(/^(?:[Bb]atch|[Bb]ulk)(?=_|[A-Z])_*/, '')
  const [verb = ''] = nameTokens(name)
  return !READ_VERBS.has(verb) || !untrustedServerToolReads(name)
}

/**
 * Whether every call of a connector tool counts as a write. This decides what is offered; for a call, use `callWrites`.
 * A server's read-only hint does not outweigh the tool's name.
 */
export function writesData(tool: ConnectorToolFacts): boolean {
  if (tool.write) return true
  if (!tool.readCall && (tool.destructiveHint === true || tool.readOnlyHint !== true)) return true
  const tokens = nameTokens(`${tool.name} ${tool.mcpName ?? ''}`)
  const names = (words: ReadonlySet<string>) => tokens.some((token) => words.has(token))
  return (
    names(ALWAYS_WRITE) ||
    (belongsTo(tool, 'slack') && names(SLACK_ALWAYS_WRITE)) ||
    (belongsTo(tool, 'notion') && names(NOTION_ALWAYS_WRITE)) ||
    (names(CHANGE_VERBS) && tokens.some((token) => MONEY_OBJECTS.has(token.replace(/s$/, ''))))
  )
}

/** Whether a call with these arguments changes something. */
export const callWrites = (tool: ConnectorToolFacts, args: JsonObject): boolean =>
  writesData(tool) || (tool.readCall !== undefined && methodWrites(tool.readCall, args))
