import { SESSION_KEY, type SealedKeyValueStore } from '../storage/sealed-key-value-store.ts'
import type { StoredSession } from './session.ts'

/**
 * The one place that reads and writes the session. It is held in memory as well, so that who is signed in
 * can be compared and changed in one step, whatever else is under way.
 */
export class SessionStore {
  readonly #storage: Pick<SealedKeyValueStore, 'get' | 'has' | 'set' | 'remove'>
  /** Undefined until a session was read or written; null once signed out. */
  #held: StoredSession | null | undefined
  #unsaved = false

  constructor(storage: Pick<SealedKeyValueStore, 'get' | 'has' | 'set' | 'remove'>) {
    this.#storage = storage
  }

  async read(): Promise<StoredSession | null> {
    if (this.#unsaved) await this.#save()
    if (this.#held === undefined) {
      const stored = (await this.#storage.get(SESSION_KEY)) as StoredSession | undefined
      // Somebody may have signed in or out meanwhile.
      if (this.#held === undefined && stored) this.#held = stored
    }
    return this.#held ?? null
  }

  /** Whether a session is kept that can't be read now, as while the keychain is locked. */
  async isUnreadable(): Promise<boolean> {
    try {
      return !(await this.read()) && (await this.#storage.has(SESSION_KEY))
    } catch {
      return true
    }
  }

  holds({ refresh_token }: StoredSession): boolean {
    return this.#held?.refresh_token === refresh_token
  }

  /** A new sign-in. When it can't be stored, whoever was signed in stays so. */
  async replace(session: StoredSession): Promise<void> {
    const before = this.#held
    this.#held = session
    try {
      await this.#storage.set(SESSION_KEY, session)
      this.#unsaved = false
    } catch (error) {
      if (this.#held === session) this.#held = before
      throw error
    }
  }

  /**
   * The session after a refresh; false when another sign-in or a sign-out came before it. The old refresh
   * token is spent: when the new one can't be stored, it stays in memory until it can.
   */
  async renew(spent: StoredSession, session: StoredSession): Promise<boolean> {
    if (!this.holds(spent)) return false
    this.#held = session
    await this.#save()
    return true
  }

  async clear(): Promise<void> {
    this.#held = null
    this.#unsaved = false
    await this.#storage.remove(SESSION_KEY)
  }

  async #save(): Promise<void> {
    const session = this.#held
    try {
      await this.#storage.set(SESSION_KEY, session)
      if (this.#held === session) this.#unsaved = false
    } catch {
      if (!this.#unsaved)
        console.warn('[jarn-auth] the refreshed session could not be stored; keeping it and trying again')
      this.#unsaved = this.#held === session
    }
  }
}
