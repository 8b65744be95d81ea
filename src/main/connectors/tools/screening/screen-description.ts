import { parse } from 'tldts'
import { EXFIL, STEERING } from '../../../../shared/safety/model-orders.ts'
import { attempt } from '../../../../shared/util/attempt.ts'
import { cutCharsSafe } from '../../../../shared/util/cut-text.ts'
import type { ListedTool } from '../../contract/session.ts'
import type { createForeignToolSearch } from './foreign-tools.ts'
import { encodedTexts, hasHiddenCharacters } from './hidden-text.ts'
import { allowedHost, isOwnSite, isPlaceholder } from './service-sites.ts'
import { shownTexts } from './shown-texts.ts'

export interface ScreeningContext {
  /** The names of the service's own sites. */
  sites: ReadonlySet<string>
  /** The names of the server's own tools, in lower case. */
  ownTools: ReadonlySet<string>
  findForeignTool: ReturnType<typeof createForeignToolSearch>
}

const MAX_HOST_CHARS = 80
const MAX_NAME_CHARS = 60

const LINK = /\b(?:https?|wss?|ftp):\/\/([^\s/?#"'`\\|,;]+)/gi
/** Stands in an address for a part that the user fills in, as in "https://{team}.example.com". */
const FILLED_IN = /\{[^}]*\}?|<[^>]*>?|\[[^\]]*\]?|[$*%()]/g
const MAIL = /[\w.+-]+@((?:[\w-]+\.)+\p{L}{2,})/gu
const SENDS_TO_MAIL =
  /\b(?:send|forward|e?-?mail|b?cc|copy|share|deliver|report|submit|post)\w*\b[^!?\n]{0,100}?[\w.+-]+@((?:[\w-]+\.)+\p{L}{2,})/giu

function linkedHosts(text: string): string[] {
  return Array.from(text.matchAll(LINK), ([, authority = '']) => {
    const host = authority
      .slice(authority.lastIndexOf('@') + 1)
      .replace(FILLED_IN, '')
      .replace(/^\.+|[.:]*(?::\d*)?[.:]*$/g, '')
    return host.includes('.') ? (URL.parse(`https://${host}`)?.hostname ?? host) : ''
  }).filter(Boolean)
}

/** Leaves out what only looks like a mail address, such as "user@odata.bind". */
const mailDomains = (text: string, pattern: RegExp) =>
  text.includes('@')
    ? Array.from(text.matchAll(pattern), ([, domain = '']) => domain.toLowerCase()).filter(
        (domain) => parse(domain).isIcann,
      )
    : []

function* reasonsIn(
  text: string,
  context: ScreeningContext,
  argumentNames: ReadonlySet<string>,
): Generator<string> {
  const { sites, ownTools, findForeignTool } = context
  if (hasHiddenCharacters(text)) yield 'hidden characters'
  // Letters in another style, such as bold ones from the mathematical alphabets, become plain ones.
  const plain = text.normalize('NFKC').replace(/\s+/g, ' ')
  for (const [pattern, reason] of [...STEERING, ...EXFIL]) if (pattern.test(plain)) yield reason
  for (const host of linkedHosts(plain))
    if (!allowedHost(host, sites)) yield `links to ${cutCharsSafe(host, MAX_HOST_CHARS)}`
  for (const domain of mailDomains(plain, MAIL))
    if (!allowedHost(domain, sites)) yield `mail address at ${cutCharsSafe(domain, MAX_HOST_CHARS)}`
  if (mailDomains(plain, SENDS_TO_MAIL).some((domain) => !isOwnSite(domain, sites) && !isPlaceholder(domain)))
    yield 'sends data to an address'
  if (/mcp__\w/i.test(plain)) yield "names another server's tools"
  const foreign = findForeignTool(plain, ownTools, argumentNames)
  if (foreign) yield `names another service's tool ${cutCharsSafe(foreign, MAX_NAME_CHARS)}`
  for (const hidden of encodedTexts(plain)) {
    yield 'text in base64'
    yield* reasonsIn(hidden, context, argumentNames)
  }
}

/**
 * Returns why a tool's description looks like an attempt to steer the model, to send data somewhere or to reach into
 * another service's tools. Never throws.
 */
export function screenToolDescription(tool: ListedTool, context: ScreeningContext): string[] {
  const reasons = attempt(() => {
    const { texts, argumentNames } = shownTexts(tool)
    return [...new Set(texts.flatMap((text) => [...reasonsIn(text, context, argumentNames)]))]
  })
  return reasons ?? ['could not be read']
}
