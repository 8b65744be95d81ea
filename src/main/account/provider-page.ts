/*
 * Asks the backend's authorize address where it redirects to, without going there, and returns the
 * target only if it is an https page on the provider's expected host. Other outcomes, exceptions
 * included, end in one helper that logs the reason with the elapsed time and yields null.
 */
import type { SignInProvider } from '../../shared/ipc/account.ts'

const PROVIDER_SIGN_IN_HOST: Record<SignInProvider, string> = {
  google: 'accounts.google.com',
  apple: 'appleid.apple.com',
}

/**
 * Resolves the provider's own sign-in page, to skip the redirect through the backend. Returns null on
 * failure; the backend's address works too.
 */
export async function resolveProviderUrl(
  authorizeUrl: string,
  provider: SignInProvider,
  timeoutMs = 4000,
): Promise<string | null> {
  const startedAt = performance.now()
  // Reasons name a status, an origin or an error, not a full address, whose query can carry
  // sign-in state.
  const fallBack = (reason: string) => {
    const elapsed = Math.round(performance.now() - startedAt)
    console.warn(`[auth] provider page lookup fell back (${provider}): ${reason} after ${elapsed} ms`)
    return null
  }
  try {
    // By default fetch would follow the redirect and load the provider's page, and the location
    // header would be lost.
    const response = await fetch(authorizeUrl, {
      redirect: 'manual',
      signal: AbortSignal.timeout(timeoutMs),
    })
    if (response.status < 300 || response.status > 399)
      return fallBack(`status ${response.status} type ${response.type}`)
    const location = response.headers.get('location')
    if (!location) return fallBack(`status ${response.status} without a location`)
    // A relative location makes this throw, which the catch below turns into a fallback.
    const { protocol, hostname, href } = new URL(location)
    // The host must match exactly: accounts.google.com.example.com is refused.
    if (protocol !== 'https:' || hostname !== PROVIDER_SIGN_IN_HOST[provider])
      return fallBack(`redirect to ${protocol}//${hostname}`)
    return href
  } catch (error) {
    // Node's fetch reports network failures as a plain TypeError and puts the useful code in its
    // cause, giving for example 'error TypeError ECONNREFUSED'.
    const { name, cause } = error as Error & { cause?: { code?: string } }
    return fallBack(`error ${name || 'unknown'}${cause?.code ? ` ${cause.code}` : ''}`)
  }
}
