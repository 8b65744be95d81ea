/*
 * Holds the hosts that quick requests may reach and the test that an address must pass before one
 * is sent.
 */
import { GEOCODING_HOST } from '../../../shared/asks/geocoding-host.ts'

/** The public JSON services that pages may read. */
export const QUICK_HOSTS: readonly string[] = [GEOCODING_HOST]
export const QUICK_USER_AGENT = 'Jarn (desktop assistant)'

export function quickUrlAllowed(address: string): boolean {
  const url = URL.parse(address)
  // The host includes any port other than the default, so a listed name with :8443 is refused.
  return url?.protocol === 'https:' && !url.username && !url.password && QUICK_HOSTS.includes(url.host)
}
