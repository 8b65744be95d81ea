/*
 * Tells from the address alone whether a page deals with credentials. The host is compared with
 * the lists and the sign-in prefixes first, and only then are the segments of the path examined.
 * One match is enough.
 */
import { urlDecoded } from '../../../../shared/util/url-decoded.ts'
import { isLoopbackHost, matchesHostSuffix, normalizeHostname } from '../facts/hosts.ts'

/** An entry with a slash is the start of a host and path. */
const PASSWORD_MANAGER_HOSTS =
  `1password.com 1password.eu bitwarden.com bitwarden.eu lastpass.com dashlane.com
  keepersecurity.com nordpass.com pass.proton.me passwords.google.com www.icloud.com/passwords`.split(/\s+/)
const AUTH_PROVIDER_HOSTS = `accounts.google.com appleid.apple.com account.apple.com idmsa.apple.com
  login.microsoftonline.com login.live.com okta.com auth0.com onelogin.com duosecurity.com`.split(/\s+/)
/**
 * The dot at the end makes this a whole first label: "login.shop.example" matches,
 * "authors.example" does not.
 */
const AUTH_HOST_PREFIX_RE = /^(?:log-?in|sign-?in|auth|oauth|sso)\./
/**
 * Matches a whole segment, with or without a file extension: "login.php" and "reset-password", but
 * not "login-help".
 */
const CREDENTIAL_LEAF_RE =
  /^(?:log[_-]?in|sign[_-]?in|2fa|mfa|two[_-]factor|(?:(?:change|reset|forgot)[_-]?)?passwords?(?:[_-]reset)?)(?:\.\w+)?$/i
const SETTINGS_SEGMENT_RE = /^(?:settings|account|preferences)$/i
const UNDER_SETTINGS_RE =
  /^(?:security|passwords?|passkeys|credentials|tokens|(?:api|ssh)?[_-]?keys|recovery[_-]codes)$/i

/** Whether a page belongs to a password manager or a sign-in, or shows a site's credentials. */
export function isCredentialDomainOrPage(url: string, givenHost = ''): boolean {
  // The given host counts only if the address cannot be parsed. The path is then empty, so the
  // host alone decides.
  const parsed = URL.parse(url)
  const host = normalizeHostname(parsed?.hostname ?? givenHost)
  const path = parsed?.pathname ?? ''
  if (!host || isLoopbackHost(host)) return false
  const isListed = (entry: string) =>
    entry.includes('/') ? `${host}${path}`.toLowerCase().startsWith(entry) : matchesHostSuffix(host, entry)
  if ([...PASSWORD_MANAGER_HOSTS, ...AUTH_PROVIDER_HOSTS].some(isListed) || AUTH_HOST_PREFIX_RE.test(host))
    return true
  // Decoded after the split, so an encoded slash starts no new segment. Empty segments are
  // dropped, so "/login/" still ends in "login".
  const segments = path.split('/').filter(Boolean).map(urlDecoded)
  // In "/settings/tokens/new" the segment "tokens" directly follows "settings" and matches. In
  // "/security/news" nothing stands before "security", so it does not.
  return (
    CREDENTIAL_LEAF_RE.test(segments.at(-1) ?? '') ||
    segments.some(
      (segment, index) =>
        UNDER_SETTINGS_RE.test(segment) && SETTINGS_SEGMENT_RE.test(segments[index - 1] ?? ''),
    )
  )
}
