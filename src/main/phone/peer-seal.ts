import nacl from 'tweetnacl'
import { asObject, parseJson } from '../../shared/util/json.ts'
import type { PhoneEnvelope, PhoneEvent } from './phone-event.ts'

/** Has to cover a slow connection and a clock that is some minutes off. */
export const MAX_AGE_MS = 15 * 60_000
/** Outdated nonces are removed only when there are more than this. */
const PRUNE_ABOVE = 2000

export const base64 = (bytes: Uint8Array): string => Buffer.from(bytes).toString('base64')

/** Seals and opens the messages between this computer and one phone. Each message opens only once. */
export class PeerSeal {
  readonly #now: () => number
  readonly #sharedKey: Uint8Array
  /** The accepted nonces, with the time at which their message was sealed. */
  readonly #accepted: Map<string, number>

  /**
   * Takes the phone's public key in Base64, and throws when it is not one. `opened` is what an earlier seal for
   * this phone has returned.
   */
  constructor(publicKey: string, keys: nacl.BoxKeyPair, opened?: unknown, now: () => number = Date.now) {
    this.#now = now
    this.#sharedKey = nacl.box.before(Buffer.from(publicKey, 'base64'), keys.secretKey)
    this.#accepted = new Map(Object.entries(asObject(opened) ?? {}) as [string, number][])
  }

  seal(event: PhoneEvent): Pick<PhoneEnvelope, 'n' | 'c'> {
    const nonce = nacl.randomBytes(nacl.box.nonceLength)
    const payload = Buffer.from(JSON.stringify({ t: this.#now(), e: event }))
    return { n: base64(nonce), c: base64(nacl.box.after(payload, nonce, this.#sharedKey)) }
  }

  /** Returns null for a message that is forged, outdated, repeated or malformed. */
  open({ n, c }: { n?: unknown; c?: unknown }): PhoneEvent | null {
    if (typeof n !== 'string' || typeof c !== 'string') return null
    const nonce = Buffer.from(n, 'base64')
    // The decoder accepts several spellings of the same bytes, so a repeated message could use another one.
    const spelling = base64(nonce)
    if (nonce.length !== nacl.box.nonceLength || this.#accepted.has(spelling)) return null
    const opened = nacl.box.open.after(Buffer.from(c, 'base64'), nonce, this.#sharedKey)
    const payload = opened && asObject(parseJson(Buffer.from(opened).toString()))
    const sealedAt = payload?.t
    if (typeof sealedAt !== 'number' || Math.abs(this.#now() - sealedAt) > MAX_AGE_MS) return null
    this.#accepted.set(spelling, sealedAt)
    if (this.#accepted.size > PRUNE_ABOVE) this.#prune()
    const event = asObject(payload?.e)
    return typeof event?.type === 'string' ? { ...event, type: event.type } : null
  }

  /** The messages that could still be repeated, for a later seal. */
  opened(): Record<string, number> {
    this.#prune()
    return Object.fromEntries(this.#accepted)
  }

  /** A nonce is removed only when its message is too old to be accepted again. */
  #prune(): void {
    const oldest = this.#now() - MAX_AGE_MS
    for (const [known, time] of this.#accepted) if (time < oldest) this.#accepted.delete(known)
  }
}
