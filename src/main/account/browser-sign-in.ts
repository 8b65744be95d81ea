import type { OperatingSystem } from '../../platform/operating-system.ts'
import { noteSignedIn } from '../ipc/boot-snapshot.ts'
import { realTimers, type Timers } from '../storage/retry-timer.ts'
import type { SealedKeyValueStore } from '../storage/sealed-key-value-store.ts'
import { SIGNED_IN_HTML } from './completion-pages.ts'
import { listenLoopback } from './loopback.ts'
import { buildAuthUrl, exchangeCode, type OAuthDeps } from './oauth.ts'
import { generateRandomString } from './pkce.ts'
import type { AuthUser, StoredSession } from './session.ts'
import { SessionStore } from './session-store.ts'

/** How a user signed in, as analytics names it. */
export type SignInMethod = 'browser' | 'password' | 'signup' | 'google' | 'apple'

export interface BrowserSignInDeps extends OAuthDeps {
  storage: SealedKeyValueStore
  os: Pick<OperatingSystem, 'openAddress'>
  /** Whether the system routes links of the scheme to this application. */
  handlesScheme(scheme: string): boolean
  /** Called for every stored session, with the start of its sign-in when known. Never throws. */
  recordDesktopAuth(user: AuthUser, flowStartedAt?: number): Promise<void>
  onSignedIn(method: SignInMethod): void
  onSignedOut(): void
  /** Called before another account replaces the one that is signed in. */
  onLeaveAccount(): void
  /** Called when the keychain gives the stored session after all. */
  onUnlocked(): void
  /** Makes analytics forget the account. */
  resetAnalytics(): void
  timers?: Timers
}

const CALLBACK_LINK = 'jarn://oauth/callback'
const BROWSER_WAIT_MS = 5 * 60_000

interface PendingSignIn {
  state: string
  code: PromiseWithResolvers<string>
  timer: unknown
}

/** Signs the user in by a consent page in their own browser, and out again. */
export class DesktopAuthProvider {
  readonly sessions: SessionStore
  protected readonly timers: Timers
  readonly #deps: BrowserSignInDeps
  #pending: PendingSignIn | undefined

  constructor(deps: BrowserSignInDeps) {
    this.#deps = deps
    this.sessions = new SessionStore(deps.storage, deps.onUnlocked)
    this.timers = deps.timers ?? realTimers
  }

  /** Also true when the registration can't be determined. */
  redirectSchemeRegistered(address: string): boolean {
    try {
      const scheme = new URL(address).protocol.slice(0, -1)
      return ['http', 'https'].includes(scheme) || this.#deps.handlesScheme(scheme)
    } catch {
      return true
    }
  }

  async signIn(): Promise<StoredSession> {
    const { config, os, onSignedIn } = this.#deps
    const state = JSON.stringify({ platform: 'desktop', attempt: generateRandomString(32) })
    const ended = new AbortController()
    try {
      let redirectUri = config.oauthRedirectUri
      if (!this.redirectSchemeRegistered(redirectUri)) {
        redirectUri = await listenLoopback({
          signal: ended.signal,
          page: SIGNED_IN_HTML,
          accept: (answer) => this.#takeCode(answer),
        })
        console.log(
          '[jarn-auth] jarn:// is not registered to this build: taking the sign-in redirect on a loopback port',
        )
      }
      const scopes = ['email', 'profile']
      const address = await buildAuthUrl(this.#deps, { redirectUri, scopes, state })
      this.cancelPending('restart')
      const [code] = await Promise.all([this.#waitForCode(state), os.openAddress(address)])
      const session = await exchangeCode(this.#deps, code, redirectUri)
      await this.startSession(session)
      onSignedIn('browser')
      return session
    } finally {
      if (this.#pending?.state === state) this.clearPending()
      ended.abort()
    }
  }

  /** Handles the callback link of a pending browser sign-in. */
  handleCallbackUrl(address: string): boolean {
    const [link = ''] = address.split(/[?#]/, 1)
    const answer = URL.parse(address)?.searchParams
    if (!answer || ![CALLBACK_LINK, this.#deps.config.oauthRedirectUri].includes(link)) return false
    return this.#takeCode(answer)
  }

  cancelPending(reason: string): void {
    this.#pending?.code.reject(new Error(`OAuth sign-in ${reason}`))
    this.clearPending()
  }

  clearPending(): void {
    this.timers.clearTimeout(this.#pending?.timer)
    this.#pending = undefined
  }

  async signOut(): Promise<void> {
    try {
      await this.sessions.clear()
    } finally {
      this.#deps.resetAnalytics()
      noteSignedIn(false)
      this.#deps.onSignedOut()
    }
  }

  /** Makes a new sign-in the current session. */
  async startSession(session: StoredSession, flowStartedAt?: number): Promise<void> {
    const { userId } = this.sessions
    if (userId !== undefined && userId !== session.user.id) this.#deps.onLeaveAccount()
    await this.sessions.replace(session)
    void this.#deps.recordDesktopAuth(session.user, flowStartedAt)
  }

  #waitForCode(state: string): Promise<string> {
    const code = Promise.withResolvers<string>()
    const timer = this.timers.setTimeout(() => this.cancelPending('timeout'), BROWSER_WAIT_MS)
    this.#pending = { state, code, timer }
    return code.promise
  }

  /** Only the browser that this attempt opened knows its state value. */
  #takeCode(answer: URLSearchParams): boolean {
    const code = answer.get('code')
    if (!code || !this.#pending || answer.get('state') !== this.#pending.state) return false
    this.#pending.code.resolve(code)
    this.clearPending()
    return true
  }
}
