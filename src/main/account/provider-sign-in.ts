import type { OperatingSystem } from '../../platform/operating-system.ts'
import type { SignInProvider } from '../../shared/ipc/account.ts'
import type { DesktopConfig } from '../config/configuration.ts'
import type { Timers } from '../storage/retry-timer.ts'
import { CLOSE_HTML } from './completion-pages.ts'
import { listenLoopback } from './loopback.ts'
import { generatePKCE } from './pkce.ts'
import { resolveProviderUrl } from './provider-page.ts'

const SCOPES: Record<SignInProvider, string> = { google: 'openid email profile', apple: 'name email' }
const PROVIDER_WAIT_MS = 3 * 60_000

interface ProviderSignInDeps {
  config: DesktopConfig
  os: Pick<OperatingSystem, 'openAddress'>
  timers: Timers
}

interface ProviderAnswer {
  code: string
  verifier: string
  /** The page that the browser shows now. */
  page: string
}

/**
 * Opens the provider's page in the user's browser and waits for the callback. Aborting ends the wait and
 * closes the listener, even after the callback.
 */
export async function authorizeWithProvider(
  provider: SignInProvider,
  attempt: AbortController,
  { config, os, timers }: ProviderSignInDeps,
): Promise<ProviderAnswer> {
  const { signal } = attempt
  const { verifier, challenge } = generatePKCE()
  const answer = Promise.withResolvers<string>()
  // The promise can reject before anyone awaits it.
  answer.promise.catch(() => {})
  signal.addEventListener('abort', () => answer.reject(signal.reason))

  const page = await listenLoopback({
    signal,
    page: CLOSE_HTML,
    // A fixed port lets the address be put on the auth service's allow list.
    port: Number(process.env.JARN_OAUTH_LOOPBACK_PORT) || 0,
    accept(query) {
      const code = query.get('code')
      if (code) answer.resolve(code)
      else answer.reject(new Error(query.get('error_description') || query.get('error') || 'no-code'))
      return Boolean(code)
    },
    onFailure: answer.reject,
  })
  const query = new URLSearchParams({
    provider,
    redirect_to: page,
    code_challenge: challenge,
    code_challenge_method: 's256',
    scopes: SCOPES[provider],
  })
  const authorizeUrl = `${config.supabaseUrl}/auth/v1/authorize?${query}`
  const providerUrl = await resolveProviderUrl(authorizeUrl, provider)
  signal.throwIfAborted()
  const timer = timers.setTimeout(() => attempt.abort('timeout'), PROVIDER_WAIT_MS)
  try {
    const [code] = await Promise.all([answer.promise, os.openAddress(providerUrl ?? authorizeUrl)])
    return { code, verifier, page }
  } finally {
    timers.clearTimeout(timer)
  }
}
