import type { Secrets } from '../../platform/secrets.ts'
import type { KeyValueStore } from './key-value-store.ts'

export const SESSION_KEY = 'jarn_oauth_session'
export const PKCE_KEY = 'jarn_oauth_pkce'
const SECRET_KEYS = [SESSION_KEY, PKCE_KEY]

function isSecret(key: string): boolean {
  return SECRET_KEYS.some((secret) => key === secret || key.startsWith(`${secret}_`))
}

/** Secrets that the system could not seal, kept for this process only. JSON texts by key. */
const sessionSecrets = new Map<string, string>()

let warned = false
function warnUnavailableOnce(): void {
  if (warned) return
  warned = true
  console.warn(
    '[jarn-desktop] the secure storage is unavailable: the sign-in is kept in memory and ends with this run',
  )
}

export interface SealedKeyValueStoreDeps {
  store: KeyValueStore
  secrets: Secrets
  /** Keeps the secrets of different backends apart; the production backend has none. */
  sessionScope?: string
}

/** The store that areas receive as `storage`. Secrets are written to disk only sealed. */
export class SealedKeyValueStore {
  readonly #store: KeyValueStore
  readonly #secrets: Secrets
  readonly #sessionScope: string

  constructor({ store, secrets, sessionScope = '' }: SealedKeyValueStoreDeps) {
    this.#store = store
    this.#secrets = secrets
    this.#sessionScope = sessionScope.replace(/[^a-zA-Z0-9_-]/g, '')
  }

  resolveKey(key: string): string {
    return this.#sessionScope && isSecret(key) ? `${key}_${this.#sessionScope}` : key
  }

  async get(key: string): Promise<unknown> {
    const resolved = this.resolveKey(key)
    const held = sessionSecrets.get(resolved)
    if (held !== undefined) return JSON.parse(held)
    const value = this.#store.get(resolved) ?? undefined
    if (value === undefined || !isSecret(resolved)) return value
    if (typeof value === 'string') return this.#unseal(value)
    this.#sealOrHold(resolved, value)
    return value
  }

  /** True also for a secret that can't be read now. */
  async has(key: string): Promise<boolean> {
    const resolved = this.resolveKey(key)
    return sessionSecrets.has(resolved) || (this.#store.get(resolved) ?? undefined) !== undefined
  }

  async set(key: string, value: unknown): Promise<void> {
    const resolved = this.resolveKey(key)
    if (value === undefined) return this.remove(key)
    if (isSecret(resolved)) this.#sealOrHold(resolved, value)
    else this.#store.set(resolved, value)
  }

  async remove(key: string): Promise<void> {
    const resolved = this.resolveKey(key)
    sessionSecrets.delete(resolved)
    this.#store.delete(resolved)
  }

  #unseal(sealed: string): unknown {
    try {
      if (!this.#secrets.available()) return undefined
      return JSON.parse(this.#secrets.unseal(Buffer.from(sealed, 'base64')))
    } catch {
      // The keychain may be unlocked later, so the sealed value is kept.
      return undefined
    }
  }

  #sealOrHold(resolved: string, value: unknown): void {
    const text = JSON.stringify(value)
    if (this.#seal(resolved, text)) {
      sessionSecrets.delete(resolved)
      return
    }
    warnUnavailableOnce()
    sessionSecrets.set(resolved, text)
    // No older copy may outlive the new value.
    this.#store.delete(resolved)
  }

  #seal(resolved: string, text: string): boolean {
    try {
      if (!this.#secrets.available()) return false
      this.#store.set(resolved, Buffer.from(this.#secrets.seal(text)).toString('base64'))
      return true
    } catch {
      return false
    }
  }
}
