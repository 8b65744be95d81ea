import { wordSet } from '../util/words.ts'

export interface ConnectorToolFacts {
  /** The namespaced name. */
  name: string
  /** The name that the tool's own server uses. */
  mcpName?: string
  /** The id of the service that the tool belongs to. */
  service?: string
  write?: boolean
  /** Present when the catalog describes the tool's read calls. */
  readCall?: unknown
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

/** Splits snake case, kebab case and camel case into lower-case words. */
const nameTokens = (name: string): string[] =>
  name
    .replace(/([a-z\d])([A-Z])/g, '$1 $2')
    .toLowerCase()
    .match(/[a-z\d]+/g) ?? []

const belongsTo = (tool: ConnectorToolFacts, service: string): boolean =>
  nameTokens(tool.service ?? tool.name)[0] === service

/** Whether a connector tool counts as a write. A server's read-only hint does not outweigh the tool's name. */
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
