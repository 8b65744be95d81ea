import { catalogRow } from '../../../../shared/connectors/catalog/catalog.ts'
import { isStandingGrantAllowed, type StandingGrant } from '../../../../shared/loop/standing-grant.ts'
import { looksLikeSecret } from '../../../../shared/safety/secret-shape.ts'
import type { JsonObject } from '../../../../shared/util/json.ts'
import { oneLine } from '../../../../shared/util/one-line.ts'
import { wordSet } from '../../../../shared/util/words.ts'
import { isDestinationKey, nameWords } from './argument-keys.ts'

const MAX_VALUES = 251
const MAX_DEPTH = 8

const STANDING_CREDENTIAL_RE =
  /password|passcode|secret|credential|api[_-]?key|private[_-]?key|access[_-]?key|(?<![a-z])(?:tokens?|ssh|cert|certificate|otp)(?![a-z])/i
/** A tool for orders, cards and plans may move money, so it always shows its card. */
const STANDING_MONEY_TOKENS = wordSet(
  `pay payment payments charge refund invoice subscription payout transfer price coupon billing dispute money buy
  purchase checkout wire deposit withdraw donate tip payroll order card plan capture balance`,
)
const STANDING_GRANT_TOKENS = wordSet(
  'grant share invite permission permissions role roles member members access collaborator admin owner allow',
)
const STANDING_DELETE_TOKENS = wordSet(
  'delete remove destroy drop truncate purge trash erase clear revoke cancel archive reset overwrite kick ban merge',
)
const STANDING_SEND_TOKENS = wordSet('send post reply message comment notify forward respond dm email mail')
const STANDING_PUBLISH_TOKENS = wordSet('publish deploy release launch')
const STANDING_CHANGE_TOKENS = wordSet(
  `create update edit add set move rename assign append insert patch write save modify change complete reschedule
  label tag draft log start stop`,
)

/** A change that a connected service is asked to make. */
export interface ServiceWrite {
  service: string
  /** As the model sees it. */
  toolName: string
  /** The server's own name of the tool, which may still tell its words apart. */
  mcpName?: string
  args: JsonObject
  /** The ask or task read outside content before this write. */
  untrustedContextSeen: boolean
  standingGrants?: readonly StandingGrant[]
}

/** Destinations and services in the form in which grants and writes are compared. "#general" is also called "general". */
export const foldGrantValue = (value: unknown): string =>
  oneLine(String(value).normalize('NFKC'))
    .toLowerCase()
    .replace(/^[#@](?=.)/, '')

/** The kind of write that a standing approval may cover, or null for money, credentials, access and deletions. */
export function classifyStandingEffect(
  service: string,
  toolName: string,
): 'send' | 'publish' | 'change' | null {
  if (
    catalogRow(foldGrantValue(service))?.movesMoney ||
    STANDING_CREDENTIAL_RE.test(service) ||
    STANDING_CREDENTIAL_RE.test(toolName)
  )
    return null
  const words = nameWords(toolName)
  const has = (set: ReadonlySet<string>) => words.some((word) => set.has(word))
  if (has(STANDING_MONEY_TOKENS) || has(STANDING_GRANT_TOKENS) || has(STANDING_DELETE_TOKENS)) return null
  if (has(STANDING_SEND_TOKENS)) return 'send'
  if (has(STANDING_PUBLISH_TOKENS)) return 'publish'
  return has(STANDING_CHANGE_TOKENS) ? 'change' : null
}

interface Inspection {
  /** Also true for arguments that are too large to be read whole. */
  hasSecret: boolean
  destinations: string[]
}

/** Reads what a write would send, and to whom. */
export function inspectWriteArgsForStanding(args: JsonObject): Inspection {
  const destinations = new Set<string>()
  let values = 0

  /** Returns false as soon as the user has to see the write. */
  function isClear(value: unknown, underDestination: boolean, depth: number): boolean {
    if (++values > MAX_VALUES || depth > MAX_DEPTH) return false
    if (typeof value === 'object' && value !== null) {
      if (Array.isArray(value)) return value.every((item) => isClear(item, underDestination, depth + 1))
      return Object.entries(value).every(([key, member]) => {
        if (STANDING_CREDENTIAL_RE.test(key) && typeof member === 'string' && member.trim()) return false
        return isClear(member, underDestination || isDestinationKey(key), depth + 1)
      })
    }
    if (typeof value === 'string' && looksLikeSecret(value)) return false
    const isPresent = typeof value === 'string' ? value.trim() !== '' : value !== null && value !== undefined
    if (underDestination && isPresent) destinations.add(foldGrantValue(value))
    return true
  }

  try {
    return { hasSecret: !isClear(args, false, 0), destinations: [...destinations] }
  } catch {
    return { hasSecret: true, destinations: [] }
  }
}

/** Whether a standing approval of the user covers the write. Every other one needs a question. */
export function standingApprovesWrite(request: ServiceWrite): boolean {
  const { service, toolName, mcpName = '', standingGrants = [] } = request
  if (standingGrants.length === 0) return false
  const effect = classifyStandingEffect(service, `${toolName} ${mcpName}`)
  if (!effect) return false
  const { hasSecret, destinations } = inspectWriteArgsForStanding(request.args)
  if (hasSecret) return false

  function coversDestination({ destination }: StandingGrant): boolean {
    if (!destination) return !request.untrustedContextSeen
    const granted = foldGrantValue(destination)
    if (destinations.length > 0) return destinations.every((each) => each === granted)
    return !request.untrustedContextSeen && foldGrantValue(service) === granted
  }
  return standingGrants.some(
    (grant) =>
      !grant.revokedAt &&
      isStandingGrantAllowed(grant) &&
      grant.effect === effect &&
      (!grant.channel || grant.channel === 'service') &&
      coversDestination(grant),
  )
}
