import type { ClaimRequest, MarketingConsent } from '../../shared/backend/protocol/attribution.ts'
import { numberOr, textOr } from '../../shared/util/json.ts'
import type { DesktopConfig } from '../config/configuration.ts'
import { type InstallAttribution, sanitizeAttribution } from './attribution.ts'
import type { SupabaseAuth } from './auth-client.ts'
import { authHeaders } from './auth-headers.ts'
import { postFunction } from './edge-post.ts'
import { FALLBACK_LIFETIME_S, readJson, readUser, type StoredSession } from './session.ts'

export interface HandoffAccount {
  id: string
  email?: string
}

/** What analytics does with a sign-in that began on the web site. */
interface ActivationDeps {
  /** Identifies the signed-in user as having come through a hand-off. Never throws. */
  syncAnalyticsIdentity(): Promise<unknown>
  trackSignedInAfterIdentity(identity: Promise<unknown>, properties: { method: 'handoff' }): void
  recordFirstTouch(attribution: InstallAttribution): void
  pickAdAttribution(attribution: InstallAttribution): Record<string, string>
  track(event: string, properties: Record<string, unknown>): void
}

export interface HandoffDeps extends ActivationDeps {
  config: DesktopConfig
  auth: Pick<SupabaseAuth, 'sessions' | 'startSession' | 'signIn'>
  onSignedIn(): void
  /**
   * Asks the user whether to sign in as `next`; `current` is null when nobody is signed in. Any web page can
   * hold a link that leads here, so the question names the account.
   */
  confirmSwitch: (current: HandoffAccount | null, next: HandoffAccount) => Promise<boolean>
  /** Shows one line to the user. */
  notice(line: string): void
  consentRevision(): number
  recordMarketingConsent(value: MarketingConsent, expectedRevision: number): Promise<unknown>
}

interface Claim {
  session: StoredSession
  consent: unknown
}

const SETTLE_WAIT_MS = 10_000

const accountOf = ({ id, email }: HandoffAccount) => ({ id, email })

async function claimSession(
  config: DesktopConfig,
  token: string,
  attribution: InstallAttribution | undefined,
): Promise<Claim> {
  const request: ClaimRequest = { token, attribution }
  const response = await postFunction(config, 'desktop-session-claim', request)
  if (!response.ok) throw new Error(`desktop-session-claim → ${response.status}`)
  const reply = (await readJson(response)) ?? {}
  const access_token = textOr(reply.access_token, '')
  const refresh_token = textOr(reply.refresh_token, '')
  const user = readUser(reply.user)
  if (!access_token || !refresh_token || !user) throw new Error('desktop-session-claim: malformed response')
  const stated = numberOr(reply.expires_at, 0)
  const seconds = stated > 0 ? stated : Math.floor(Date.now() / 1000) + FALLBACK_LIFETIME_S
  const expires_at = new Date(seconds * 1000).toISOString()
  return {
    session: { access_token, refresh_token, expires_at, user: accountOf(user), flow: 'gotrue' },
    consent: reply.marketing_consent,
  }
}

/** Revokes only the claimed session at the auth service. */
async function revoke({ supabaseUrl, supabaseAnonKey }: DesktopConfig, { access_token }: StoredSession) {
  await fetch(`${supabaseUrl}/auth/v1/logout?scope=local`, {
    method: 'POST',
    headers: authHeaders(supabaseAnonKey, access_token),
  }).catch(() => {})
}

async function recordActivation(
  deps: ActivationDeps,
  attribution: InstallAttribution | undefined,
): Promise<void> {
  try {
    const identity = deps.syncAnalyticsIdentity()
    deps.trackSignedInAfterIdentity(identity, { method: 'handoff' })
    await identity
    if (attribution) deps.recordFirstTouch(attribution)
    const ads = attribution ? deps.pickAdAttribution(attribution) : {}
    deps.track('desktop_activated', {
      source: 'web_handoff',
      has_attribution: Object.keys(ads).length > 0,
      ...ads,
    })
  } catch {
    // The user is signed in regardless.
  }
}

/** Continues a sign-in from the web site in the application. */
export function createHandoff() {
  const ready = Promise.withResolvers<HandoffDeps>()
  let claims = 0
  let waiters: (() => void)[] = []
  /** Running claims by token. */
  const running = new Map<string, Promise<void>>()

  async function claim(
    token: string,
    attributionFields: unknown,
    denyMarketing: boolean,
    settle: () => void,
  ): Promise<void> {
    const deps = await ready.promise
    const { config, auth } = deps
    try {
      const attribution = sanitizeAttribution(attributionFields)
      const revision = deps.consentRevision()
      const { session: claimed, consent: stated } = await claimSession(config, token, attribution)

      const refuse = async (why: string) => {
        console.warn(`[jarn-desktop] ${why}`)
        settle()
        await revoke(config, claimed)
      }
      const current = await auth.sessions.read().catch(() => null)
      if (!current && (await auth.sessions.isUnreadable()))
        return await refuse(
          'handoff refused: a saved session could not be read, so the account it would replace is unknown',
        )
      if (current?.user.id !== claimed.user.id) {
        const agreed = await deps
          .confirmSwitch(current && accountOf(current.user), claimed.user)
          .catch(() => false)
        if (!agreed)
          return await refuse(
            current
              ? 'handoff for another account declined; the current session stays'
              : 'handoff declined; nobody is signed in',
          )
      }

      await auth.startSession(claimed)
      const consent = denyMarketing ? 'denied' : stated
      if (consent === 'granted' || consent === 'denied')
        await deps.recordMarketingConsent(consent, revision).catch(() => {})
      settle()
      deps.onSignedIn()
      void recordActivation(deps, attribution)
    } catch (error) {
      settle()
      // Opening the link of the current sign-in again must not ask for another one.
      const current = await auth.sessions.read().catch(() => null)
      if (current) {
        console.warn('[jarn-desktop] handoff claim failed; the current session stays:', error)
        const account = current.user.email ? ` as ${current.user.email}` : ''
        deps.notice(`The sign-in link from your browser didn't work. You're still signed in${account}.`)
        return
      }
      console.error('[jarn-desktop] handoff claim failed, falling back to signIn():', error)
      await auth.signIn().catch((failure) => {
        console.error('[jarn-desktop] fallback signIn failed', failure)
      })
    }
  }

  return {
    /** Claims wait until this has been called. */
    initHandoff: (deps: HandoffDeps) => ready.resolve(deps),

    /** Claims the one-time token of a hand-off link, which a browser may open twice. Never rejects. */
    completeHandoff(token: string, attribution: unknown, denyMarketing = false): Promise<void> {
      const known = running.get(token)
      if (known !== undefined) return known
      claims += 1
      let settled = false
      const settle = () => {
        if (settled) return
        settled = true
        claims -= 1
        if (claims > 0) return
        for (const release of waiters) release()
        waiters = []
      }
      const claimed = claim(token, attribution, denyMarketing, settle).finally(() => {
        settle()
        running.delete(token)
      })
      running.set(token, claimed)
      return claimed
    },

    /** Resolves when no claim is under way, or the time is up. */
    async whenHandoffClaimSettled(timeoutMs = SETTLE_WAIT_MS): Promise<void> {
      if (claims === 0) return
      const { promise, resolve } = Promise.withResolvers<void>()
      waiters.push(resolve)
      setTimeout(resolve, timeoutMs).unref()
      await promise
    },
  }
}
