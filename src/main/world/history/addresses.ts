import { isRouteToken, TOKEN_ONCE } from '../../../shared/redaction/redact.ts'
import { urlDecoded } from '../../../shared/util/url-decoded.ts'
import { isExcludedHost, isMailPage, isSearchEngine, siteLabel } from './hosts.ts'

const ADDRESS_MAX = 300
const SENSITIVE_KEY = /^(?:code|state|key|sig|sid|nonce|otp|pin|pwd|pass|ticket|hash|email|phone|jwt|hmac)$/i
const SENSITIVE_KEY_PART =
  /token|secret|passw|passcode|session|auth(?!or\b)|credential|signature|[a-z][_-]?key$|saml|^x-amz-/i
const TRACKING_KEY = /^(?:utm_.*|fbclid|gclid|dclid|msclkid|mc_[ce]id|igshid|_ga|_gl|si|ref_src)$/i
const EMAIL_LIKE = /@[^/\s]+\.[a-z]{2}/i
const LONG_TOKEN = /^(?=.*[a-z])(?=.*\d)\S{28,}$/i
/** An address inside a parameter can carry credentials of its own. */
const NESTED_QUERY = /\?[^=]+=|:\/\/[^/]*@/
/** Their links often have the user's id between the route and the token. */
const ROUTE_WITH_USER_ID = /reset|^(?:activate|confirm|verify)$/i
const NOISY_TITLE =
  /^(?:sign[ -]?in|log[ -]?in|just a moment|redirecting|loading\W*$|404\b|(?:page )?not found|access denied)/i

export const SIGN_IN_PATH =
  /\/(?:log-?(?:in|out)|sign[-_]?(?:in|out|up)|oauth2?|authorize|sso|saml2?|callback|2fa|mfa)(?:[/.]|$)/i

/** Whether a path holds a key or a token that grants access. A document id or a commit hash is neither. */
export function pathHoldsSecret(pathname: string): boolean {
  const segments = pathname.split('/').map(urlDecoded)
  const routes = segments.map((segment) => segment.replaceAll('_', '-'))
  return segments.some(
    (segment, at) =>
      TOKEN_ONCE.test(segment) ||
      /;jsessionid=/i.test(segment) ||
      isRouteToken(segment, routes[at - 1] ?? '') ||
      (ROUTE_WITH_USER_ID.test(routes[at - 2] ?? '') && isRouteToken(segment, routes[at - 2]!)),
  )
}

const isSensitiveParam = (key: string, value: string) =>
  [SENSITIVE_KEY, SENSITIVE_KEY_PART, TRACKING_KEY, TOKEN_ONCE].some((shape) => shape.test(key)) ||
  [TOKEN_ONCE, EMAIL_LIKE, LONG_TOKEN, NESTED_QUERY].some((shape) => shape.test(value))

export interface CleanAddress {
  url: string
  /** The cleaned address, with the query that a too long `url` has lost. */
  parts: URL
}

/** An address of any scheme without its credentials, fragment and sensitive parameters; null when it must not be kept. */
export function withoutSecrets(text: string): CleanAddress | null {
  const parts = URL.parse(text.trim())
  if (!parts || pathHoldsSecret(parts.pathname)) return null
  for (const [key, value] of [...parts.searchParams])
    if (isSensitiveParam(key, value)) parts.searchParams.delete(key)
  const page = `${parts.protocol}//${parts.host}${parts.pathname === '/' ? '' : parts.pathname}`
  const url = [page + parts.search, page].find(({ length }) => length <= ADDRESS_MAX)
  return url ? { url, parts } : null
}

export const isWebPage = ({ protocol }: URL): boolean => protocol === 'https:' || protocol === 'http:'

export function sanitizeHistoryUrl(text: string): CleanAddress | null {
  const address = withoutSecrets(text)
  return address && isWebPage(address.parts) && siteLabel(address.parts.hostname) ? address : null
}

/** Whether a page is private or says nothing about where the user goes. */
export function isExcludedPage(url: URL, title: string): boolean {
  const { hostname, pathname, searchParams } = url
  const isSearch = pathname === '/search' || searchParams.has('q') || searchParams.has('p')
  return (
    isExcludedHost(hostname) ||
    SIGN_IN_PATH.test(pathname) ||
    isMailPage(url) ||
    (isSearch && isSearchEngine(hostname)) ||
    NOISY_TITLE.test(title)
  )
}
