import { SESSION_KEY, type SealedKeyValueStore } from '../storage/sealed-key-value-store.ts'
import { readStoredSession, type StoredSession } from './session.ts'

/**
 * The only reader and writer of the session. It also holds it in memory, so that the signed-in user can be
 * compared and changed in one step during concurrent operations.
 */
export class SessionStore {
  readonly #storage: Pick<SealedKeyValueStore, 'get' | 'has' | 'set' | 'remove'>
  readonly #onUnlocked: () => void
  #wasMissing = false
  /** Undefined until a session was read or written; null once signed out. */
  #held: StoredSession | null | undefined
  #unsaved = false

  /** `onUnlocked` is called when the stored session can be read after a read that did not find it. */
  constructor(storage: Pick<SealedKeyValueStore, 'get' | 'has' | 'set' | 'remove'>, onUnlocked: () => void) {
    this.#storage = storage
    this.#onUnlocked = onUnlocked
  }

  /** The signed-in user, or undefined before the first read. */
  get userId(): string | undefined {
    return this.#held?.user.id
  }

  async read(): Promise<StoredSession | null> {
    if (this.#unsaved) await this.#save()
    if (this.#held === undefined) {
      const stored = readStoredSession(await this.#storage.get(SESSION_KEY))
      // A sign-in or sign-out may have happened during the read.
      if (this.#held === undefined && stored) {
        this.#held = stored
        if (this.#wasMissing) this.#onUnlocked()
      }
      this.#wasMissing = !stored
    }
    return this.#held ?? null
  }

  /** Whether a session is stored but can't be read now, for example while the keychain is locked. */
  async isUnreadable(): Promise<boolean> {
    try {
      if (await this.read()) return false
      return (await this.#storage.has(SESSION_KEY)) && (await this.#storage.get(SESSION_KEY)) === undefined
    } catch {
      return true
    }
  }

  holds({ refresh_token }: StoredSession): boolean {
    return this.#held?.refresh_token === refresh_token
  }

  /** Stores a new sign-in. If that fails, the previous user stays signed in. */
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
   * Stores a refreshed session. Returns false when a sign-in or sign-out came first. The old refresh token is
   * used up, so a session that can't be stored stays in memory until it can.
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
