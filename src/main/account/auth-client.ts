import type { Application } from '../../platform/application.ts'
import type {
  Credentials,
  ProviderGrant,
  RecoverReply,
  RecoverRequest,
  ResendRequest,
} from '../../shared/backend/protocol/accounts.ts'
import type { AuthResult, MailResult, SessionLifecycle, SignInProvider } from '../../shared/ipc/account.ts'
import { clamp } from '../../shared/util/clamp.ts'
import { asObject, type JsonObject, parseJson } from '../../shared/util/json.ts'
import { messageOf } from '../../shared/util/message-of.ts'
import { authHeaders } from './auth-headers.ts'
import {
  ADDRESS_TAKEN,
  errorCode,
  friendlyError,
  PASSWORD_MIN_LENGTH,
  PASSWORD_TOO_SHORT,
} from './auth-refusals.ts'
import { AuthReplayBreaker } from './auth-replay.ts'
import { type BrowserSignInDeps, DesktopAuthProvider, type SignInMethod } from './browser-sign-in.ts'
import { type BrowserTabDeps, closeFrontmostBrowserTab } from './browser-tab.ts'
import { getUserInfo, SIGN_IN_REQUEST_TIMEOUT_MS } from './oauth.ts'
import { authorizeWithProvider } from './provider-sign-in.ts'
import { RefreshRefused, refreshSession } from './refresh.ts'
import { RefreshOutage } from './refresh-outage.ts'
import {
  mayBelongTo,
  readJson,
  readTokenReply,
  readUser,
  type StoredSession,
  sessionFrom,
  sessionLifecycle,
  type TokenReply,
  toInfo,
} from './session.ts'

export interface AuthClientDeps extends BrowserSignInDeps, BrowserTabDeps {
  os: BrowserSignInDeps['os'] & BrowserTabDeps['os']
  application: Pick<Application, 'focus' | 'version'>
  /** The product's web site, without a trailing slash. */
  siteUrl: string
  /** Records a sign-up that awaits e-mail confirmation. Never throws. */
  rememberDesktopSignupCandidate(userId: string, started: number, finished: number): Promise<void>
  /** Shows a notice in the island. */
  notice(line: string): void
  now?(): number
  /** From 0 up to 1. */
  random?(): number
}

const NEAR_EXPIRY_MS = 60_000
/** A replay token that is refused within this time counts as never having been valid. */
const REPLAY_REFUSAL_WINDOW_MS = 60_000
const PROACTIVE_LEAD_MS = 5 * 60_000
/** Staggers the refreshes of one account's computers. */
const PROACTIVE_JITTER_MS = 2 * 60_000
const PROACTIVE_IDLE_MS = 30 * 60_000
const PROACTIVE_MIN_MS = 1000
/** The browser may ask for the sign-in's last page again. */
const LISTENER_LINGER_MS = 2 * 60_000

const UNREACHABLE = 'Could not reach Jarn. Check your connection and try again.'
const NO_CONNECTION: Answer = { ok: false, error: UNREACHABLE, code: 'network' }
const MISSING_INPUT: AuthResult = {
  ok: false,
  error: 'Enter your email and password.',
  code: 'invalid_input',
}

/** An address copied from a message or a contact may carry invisible marks. */
const typedAddress = (email: string) => email.replace(/\p{Cf}/gu, '').trim()

type Answer = { ok: true; reply: JsonObject } | (AuthResult & { ok: false })

/** Owns the signed-in session: signs in, refreshes the session and provides its token. */
export class SupabaseAuth extends DesktopAuthProvider {
  readonly #deps: AuthClientDeps
  readonly #now: () => number
  readonly #random: () => number
  readonly #authBreaker: AuthReplayBreaker
  readonly #refreshOutage: RefreshOutage
  /** Keyed by the refresh token that they use. */
  readonly #refreshes = new Map<string, Promise<StoredSession | null>>()
  #lastReplay: { token: string; at: number } | undefined
  #proactive: { timer?: unknown } | undefined
  #providerAttempt: AbortController | undefined

  constructor(deps: AuthClientDeps) {
    super(deps)
    this.#deps = deps
    this.#now = deps.now ?? Date.now
    this.#random = deps.random ?? Math.random
    this.#authBreaker = new AuthReplayBreaker(this.#now, deps.notice)
    this.#refreshOutage = new RefreshOutage({ now: this.#now, random: this.#random })
  }

  /**
   * Returns the session, refreshed when it is about to expire. While the auth service is unreachable it is
   * returned unchanged.
   */
  async getCurrentSession(): Promise<StoredSession | null> {
    const session = await this.sessions.read()
    if (!session || !this.#needsRefresh(session) || this.#refreshOutage.waitMs > 0) return session
    return this.refreshShared(session).catch(() => this.sessions.read())
  }

  async lifecycleState(): Promise<SessionLifecycle> {
    return sessionLifecycle(await this.getCurrentSession(), this.#now())
  }

  /** Returns a token for the single replay of a call that got a 401, or null when none is available. */
  async refreshAfterUnauthorized(rejected: string): Promise<string | null> {
    if (this.#authBreaker.isOpen()) return null
    if (this.#lastReplay?.token === rejected) {
      const { at } = this.#lastReplay
      this.#lastReplay = undefined
      if (this.#now() - at < REPLAY_REFUSAL_WINDOW_MS) {
        this.#authBreaker.trip()
        return null
      }
    }
    const session = await this.sessions.read()
    const isOld = session?.access_token !== rejected
    const fresh = session && (isOld ? session : await this.refreshShared(session).catch(() => null))
    // If the account has changed, the refused call belonged to another user.
    if (!fresh || !mayBelongTo(rejected, fresh.user)) return null
    this.#lastReplay = { token: fresh.access_token, at: this.#now() }
    return fresh.access_token
  }

  /**
   * Concurrent callers share one refresh. Returns the current session afterwards; rejects when the service
   * gave no definite answer.
   */
  async refreshShared(session: StoredSession): Promise<StoredSession | null> {
    if (!this.sessions.holds(session)) return this.sessions.read()
    const { refresh_token: spent } = session
    let refresh = this.#refreshes.get(spent)
    if (!refresh) {
      refresh = this.#refresh(session).finally(() => this.#refreshes.delete(spent))
      this.#refreshes.set(spent, refresh)
    }
    return refresh
  }

  /** Keeps the token fresh ahead of the calls that need it. */
  startProactiveRefresh(): void {
    this.stopProactiveRefresh()
    this.#proactive = {}
    void this.#scheduleProactive(this.#proactive)
  }

  stopProactiveRefresh(): void {
    this.timers.clearTimeout(this.#proactive?.timer)
    this.#proactive = undefined
  }

  /** Stores the session of a sign-in's token reply. */
  async persistSession(reply: TokenReply, flowStartedAt?: number): Promise<StoredSession> {
    const user = reply.user ?? (await getUserInfo(this.#deps.config, reply.access_token))
    const session: StoredSession = { ...sessionFrom(reply, user, this.#now()), flow: 'gotrue' }
    await this.startSession(session, flowStartedAt)
    return session
  }

  override async startSession(session: StoredSession, flowStartedAt?: number): Promise<void> {
    await super.startSession(session, flowStartedAt)
    this.#authBreaker.reset()
    this.#refreshOutage.noteRecovered()
  }

  async signInWithPassword(email: string, password: string): Promise<AuthResult> {
    const credentials: Credentials = { email: typedAddress(email), password }
    if (!credentials.email || !password) return MISSING_INPUT
    const answer = await this.#ask('token?grant_type=password', credentials)
    return answer.ok ? this.#enter(answer.reply, 'password') : answer
  }

  async signUpWithPassword(email: string, password: string): Promise<AuthResult> {
    const started = this.#now()
    const credentials: Credentials = { email: typedAddress(email), password }
    if (!credentials.email || !password) return MISSING_INPUT
    if (password.length < PASSWORD_MIN_LENGTH)
      return { ok: false, error: PASSWORD_TOO_SHORT, code: 'invalid_input' }
    const answer = await this.#ask('signup', credentials)
    if (!answer.ok) return answer
    const { reply } = answer
    if (reply.access_token) return this.#enter(reply, 'signup', started)
    const user = readUser(reply.user) ?? readUser(reply)
    // A service that hides which addresses have an account accepts a taken one, but lists no way to sign in to it.
    if (Array.isArray(user?.identities) && user.identities.length === 0)
      return { ok: false, error: ADDRESS_TAKEN, code: 'exists' }
    if (user) void this.#deps.rememberDesktopSignupCandidate(user.id, started, this.#now())
    return { ok: true, needsConfirm: true }
  }

  sendPasswordReset(email: string): Promise<MailResult> {
    const page = encodeURIComponent(`${this.#deps.siteUrl}/reset-password`)
    return this.#requestMail(`recover?redirect_to=${page}`, { email: typedAddress(email) })
  }

  resendConfirmation(email: string): Promise<MailResult> {
    return this.#requestMail('resend', { type: 'signup', email: typedAddress(email) } satisfies ResendRequest)
  }

  /** The user signs in on the provider's own page, in their own browser. */
  async signInWithProvider(provider: SignInProvider): Promise<AuthResult> {
    const started = this.#now()
    if (provider !== 'google' && provider !== 'apple')
      return { ok: false, error: 'That sign-in option is unavailable.' }
    this.cancelProviderSignIn()
    const attempt = new AbortController()
    this.#providerAttempt = attempt
    try {
      const answer = await authorizeWithProvider(provider, attempt, { ...this.#deps, timers: this.timers })
      const tabClosed = closeFrontmostBrowserTab(answer.page, this.#deps)
      const session = await this.#exchangePkce(answer.code, answer.verifier, started, attempt.signal)
      this.timers.setTimeout(() => attempt.abort(), LISTENER_LINGER_MS)
      // Only afterwards, because the key press that closes the tab goes to the application in front.
      tabClosed.then(() => this.#deps.application.focus()).catch(() => {})
      this.#deps.onSignedIn(provider)
      return { ok: true, session: toInfo(session) }
    } catch (error) {
      const { aborted, reason } = attempt.signal
      attempt.abort()
      if (aborted && reason === 'cancelled')
        return { ok: false, error: 'Sign-in was cancelled.', code: 'cancelled' }
      console.warn(`[jarn-auth] sign-in with ${provider} did not complete: ${messageOf(error)}`)
      const result: AuthResult = { ok: false, error: 'Sign-in did not complete. Please try again.' }
      return aborted ? { ...result, code: 'timeout' } : result
    }
  }

  cancelProviderSignIn(): void {
    this.#providerAttempt?.abort('cancelled')
    this.#providerAttempt = undefined
  }

  async #exchangePkce(
    code: string,
    verifier: string,
    flowStartedAt: number,
    signal: AbortSignal,
  ): Promise<StoredSession> {
    const grant: ProviderGrant = { auth_code: code, code_verifier: verifier }
    const response = await this.#post('token?grant_type=pkce', grant)
    if (!response.ok) throw new Error('pkce-exchange-failed')
    const reply = readTokenReply(await readJson(response))
    signal.throwIfAborted()
    return this.persistSession(reply, flowStartedAt)
  }

  #post = (path: string, body: object, timeoutMs = SIGN_IN_REQUEST_TIMEOUT_MS): Promise<Response> => {
    const { config, application } = this.#deps
    return fetch(`${config.supabaseUrl}/auth/v1/${path}`, {
      method: 'POST',
      headers: {
        ...authHeaders(config.supabaseAnonKey),
        'content-type': 'application/json',
        'user-agent': `Jarn-Desktop/${application.version}`,
      },
      body: JSON.stringify(body),
      signal: AbortSignal.timeout(timeoutMs),
    })
  }

  /** Returns the auth service's reply, or an error message for the user. */
  async #ask(path: string, body: object): Promise<Answer> {
    try {
      const response = await this.#post(path, body)
      const { ok, status } = response
      const reply = await response.text().then(
        (text) => asObject(parseJson(text || '{}')),
        () => null,
      )
      if (!ok) return { ok, error: friendlyError(status, reply), code: errorCode(status, reply) }
      // A captive portal also replies, but with an HTML page.
      return reply ? { ok, reply } : NO_CONNECTION
    } catch {
      return NO_CONNECTION
    }
  }

  async #enter(reply: JsonObject, method: SignInMethod, flowStartedAt?: number): Promise<AuthResult> {
    try {
      const session = await this.persistSession(readTokenReply(reply), flowStartedAt)
      this.#deps.onSignedIn(method)
      return { ok: true, session: toInfo(session) }
    } catch (error) {
      console.warn(`[jarn-auth] the sign-in could not be kept: ${messageOf(error)}`)
      return { ok: false, error: UNREACHABLE }
    }
  }

  async #requestMail(path: string, body: RecoverRequest | ResendRequest): Promise<MailResult> {
    if (!body.email) return { ok: false, error: 'Enter your email above first.' }
    const answer = await this.#ask(path, body)
    if (!answer.ok) return { ok: false, error: answer.error }
    const { in_browser } = answer.reply as RecoverReply
    return { ok: true, ...(in_browser === true && { inBrowser: true }) }
  }

  /**
   * Sessions are refreshed a minute before they expire, except those from the consent page, which are used
   * until then.
   */
  #needsRefresh({ expires_at, flow }: StoredSession): boolean {
    const left = Date.parse(expires_at) - this.#now()
    return flow === 'gotrue' ? !(left >= NEAR_EXPIRY_MS) : left < 0
  }

  async #refresh(session: StoredSession): Promise<StoredSession | null> {
    try {
      const { config } = this.#deps
      const fresh = await refreshSession(session, { config, post: this.#post, now: this.#now })
      this.#refreshOutage.noteRecovered()
      if (await this.sessions.renew(session, fresh)) {
        console.log('[jarn-auth] session refresh ok')
        void this.#deps.recordDesktopAuth(fresh.user)
      }
    } catch (error) {
      // After a sign-out or an account change, the failure no longer matters.
      if (!this.sessions.holds(session)) return this.sessions.read()
      if (!(error instanceof RefreshRefused)) {
        this.#refreshOutage.noteUnreachable(error as Error)
        throw error
      }
      console.warn(`[jarn-auth] session refresh refused (${error.message}); the session is dead, signing out`)
      await this.signOut()
    }
    return this.sessions.read()
  }

  async #scheduleProactive(run: { timer?: unknown }): Promise<void> {
    let delay = PROACTIVE_IDLE_MS
    try {
      const session = await this.sessions.read()
      delay = this.#untilProactive(session)
      if (session && delay <= 0) {
        const next = await this.refreshShared(session).catch(() => this.sessions.read())
        delay = this.#untilProactive(next)
        // A token that lasts only minutes is always within the refresh margin.
        if (next && delay <= 0) delay = (Date.parse(next.expires_at) - this.#now()) / 2
      }
    } catch {
      // The next round tries again.
    }
    if (this.#proactive !== run) return
    const wait = clamp(delay, PROACTIVE_MIN_MS, PROACTIVE_IDLE_MS)
    run.timer = this.timers.setTimeout(() => void this.#scheduleProactive(run), wait)
  }

  #untilProactive(session: StoredSession | null): number {
    if (session?.flow !== 'gotrue') return PROACTIVE_IDLE_MS
    const lead = PROACTIVE_LEAD_MS + Math.round(this.#random() * PROACTIVE_JITTER_MS)
    const due = Date.parse(session.expires_at) - lead - this.#now()
    return Math.max(due || 0, this.#refreshOutage.waitMs)
  }
}
