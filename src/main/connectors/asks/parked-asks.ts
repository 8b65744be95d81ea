import type { ConnectorVerb, HoldKind, ParkedAskNotice, ParkReason } from '../../../shared/connectors/asks.ts'
import type { ConnectorConnection } from '../../../shared/connectors/connection.ts'
import { definedFields } from '../../../shared/util/present.ts'

export const CONNECTOR_PARK_TTL_MS = 10 * 60_000
export const HOLD_SNOOZE_MS = 60 * 60_000

interface ConnectorIdentity extends Pick<ConnectorConnection, 'issuer' | 'resource' | 'endpoint'> {
  /** Empty when the service was not connected. */
  id: string
}

/** An ask that waits until the user has connected the service or lifted the hold. */
export interface ParkedConnectorAsk {
  id: string
  ask: string
  service: string
  /** The service's spoken name. */
  name: string
  verb: ConnectorVerb
  /** The tool that the ask needs. */
  tool?: string
  reason: ParkReason
  /** How many tools the hold covers. */
  holdCount?: number
  /** The Jarn account that was signed in. */
  account?: string
  /** The connection that the ask was meant for. */
  identity: ConnectorIdentity
  parkedAt: number
  expiresAt: number
}

export const isHold = (reason: ParkReason): reason is HoldKind =>
  reason === 'changed_tools' || reason === 'writes_off'

/** Holds at most one ask, the latest. */
export class ParkedConnectorAsks {
  readonly #ttlMs: number
  readonly #now: () => number
  readonly #snoozes = new Map<string, number>()
  #parked: ParkedConnectorAsk | undefined
  #count = 0

  constructor({
    ttlMs = CONNECTOR_PARK_TTL_MS,
    now = Date.now,
  }: { ttlMs?: number; now?: () => number } = {}) {
    this.#ttlMs = Math.max(1, ttlMs)
    this.#now = now
  }

  park(ask: Omit<ParkedConnectorAsk, 'id' | 'parkedAt' | 'expiresAt'>): ParkedAskNotice {
    this.dropAll('replaced')
    const parkedAt = this.#now()
    const id = `park-${parkedAt.toString(36)}-${++this.#count}`
    const expiresAt = parkedAt + this.#ttlMs
    this.#parked = { ...ask, id, parkedAt, expiresAt }
    const { service, name, verb, reason, tool, holdCount } = ask
    const target = isHold(reason)
      ? 'the user answers the notch'
      : reason === 'not_connected'
        ? 'connect'
        : 'sign-in'
    console.log(
      `[jarn-connectors] parked ${service} ${verb} ask (${reason}${tool ? `, ${tool}` : ''}) until ${target}`,
    )
    const hold = isHold(reason) ? definedFields({ kind: reason, count: holdCount }) : undefined
    return { id, service, name, expiresAt, ...(hold && { hold }) }
  }

  /** Whether the user has said "Not now" to this hold a short while ago. */
  snoozed(service: string, kind: HoldKind): boolean {
    const since = this.#snoozes.get(`${service}:${kind}`)
    if (since !== undefined && this.#now() - since < HOLD_SNOOZE_MS) return true
    this.clearSnooze(service, kind)
    return false
  }

  /** Without a kind it forgets both. */
  clearSnooze(service: string, kind?: HoldKind): void {
    for (const each of kind ? [kind] : (['changed_tools', 'writes_off'] as const))
      this.#snoozes.delete(`${service}:${each}`)
  }

  current(): ParkedConnectorAsk | undefined {
    if (this.#parked && this.#parked.expiresAt <= this.#now()) this.dropAll('expired')
    return this.#parked
  }

  /** The reason "cancel" means that the user said "Not now". */
  drop(id: string, reason: string): boolean {
    const parked = this.#parked
    if (!parked || parked.id !== id) return false
    console.log(`[jarn-connectors] parked ${parked.service} ask dropped (${reason})`)
    if (reason === 'cancel' && isHold(parked.reason))
      this.#snoozes.set(`${parked.service}:${parked.reason}`, this.#now())
    this.#parked = undefined
    return true
  }

  dropAll(reason: string): void {
    if (this.#parked) this.drop(this.#parked.id, reason)
  }

  dropService(service: string, reason: string): void {
    if (this.#parked?.service === service) this.dropAll(reason)
  }

  /** Returns the ask that waits for the service, once. */
  take(service: string): ParkedConnectorAsk | undefined {
    const parked = this.current()
    if (parked?.service !== service) return undefined
    this.#parked = undefined
    return parked
  }
}
