import { getDomain } from 'tldts'
import { isSignInPage } from '../../../network/sign-in-page.ts'

const webPage = (address: string): URL | undefined => {
  const url = URL.parse(address.trim())
  return url && /^https?:$/.test(url.protocol) ? url : undefined
}

/** Whether a page asks the user to sign in, by its address. */
export function isSignInUrl(address: string): boolean {
  const url = webPage(address)
  return !!url && isSignInPage(url)
}

/** Equal for all hosts of one site. */
export const siteOf = ({ hostname }: URL): string =>
  getDomain(hostname, { allowPrivateDomains: true }) ?? hostname.replace(/^www\./, '')

/** The sites to which the user may return after the sign-in: that of the page itself, and those that its address names. */
function wallDestinations(page: URL): Set<string> {
  const named = [...page.searchParams.values()].flatMap((value) => URL.parse(value) ?? [])
  return new Set([page, ...named].filter(({ hostname }) => hostname).map(siteOf))
}

/** Whether the page that is shown now lies behind the sign-in page. */
export function signInDone(now: string, signInPage: string): boolean {
  const url = webPage(now)
  if (!url || isSignInUrl(now)) return false
  const asked = URL.parse(signInPage.trim())
  return !asked?.hostname || wallDestinations(asked).has(siteOf(url))
}
