import type { SignInProvider } from '../../shared/ipc/account.ts'
import { asObject, parseJson } from '../../shared/util/json.ts'
import type { DesktopConfig } from '../config/configuration.ts'
import { authHeaders } from './auth-headers.ts'

const PROVIDERS: readonly SignInProvider[] = ['google', 'apple']
const TIMEOUT_MS = 2000

/**
 * Returns the providers with which the auth service lets users sign in. Without a usable answer these are all: a user who
 * is offline or behind a Wi-Fi's sign-in page must not lose their way in.
 */
export async function offeredProviders({
  supabaseUrl,
  supabaseAnonKey,
}: Pick<DesktopConfig, 'supabaseUrl' | 'supabaseAnonKey'>): Promise<readonly SignInProvider[]> {
  try {
    const response = await fetch(`${supabaseUrl}/auth/v1/settings`, {
      headers: authHeaders(supabaseAnonKey),
      signal: AbortSignal.timeout(TIMEOUT_MS),
    })
    const external = response.ok && asObject(asObject(parseJson(await response.text()))?.external)
    return external ? PROVIDERS.filter((provider) => external[provider] === true) : PROVIDERS
  } catch {
    return PROVIDERS
  }
}
