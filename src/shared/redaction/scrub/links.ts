import { urlDecoded } from '../../util/url-decoded.ts'

/** A web address within a text. It ends at what may separate it from a key, as in a table's row. */
export const LINK = /https?:\/\/[^\s<>"'`\\,;|{}]+/gi

/** Whole parts of a path behind which a key stands: "/api/", "/v2/", "/token/". */
const ACCESS_ROUTE = /^(?:2fa|api|auth|authorize|callback|hooks?|keys?|mfa|oauth2?|saml2?|sso|tokens?|v\d+)$/i
/** A word that signs in, resets or confirms, alone or with others: "reset_password", "verifyEmail", "wp-login.php". */
const ACCESS_WORD =
  /(?:^|[-_.])(?:activat|confirm|forgot|log-?(?:in|out)|magic-?link|one-?time|otp(?![a-z])|passw|recover|reset|sign-?(?:in|out|up)|verif(?:y|ication)|webhook)/i
const ACCESS_HOST = /^(?:[\w-]+\.)*?(?:api|auth|hooks?|log-?in|sign-?in|sso|webhooks?)\./i
/** A field with a key, or with what is exchanged for a session. */
const ACCESS_FIELD = /[?&](?:auth|code|key|session_?id|sid|ticket)=[^&#]{16}/i
/** A longer part is a title, which may speak of a login. */
const ROUTE_MAX = 28
/** Where neither a query's value nor a part of the path with a digit is this long, nothing can be a key. */
const MAY_HOLD_KEY = /[?#=][^&=?#]{6}|\/(?=[^/]*\d)[^/]{6}/

const isAccessWord = (part: string) =>
  part.length <= ROUTE_MAX && ACCESS_WORD.test(part.replace(/(?<=[a-z\d])(?=[A-Z])/g, '-'))

/**
 * Whether a link lets in whoever has it: one that signs in, resets or confirms something, a webhook, or an API. An
 * invitation, a shared document and a newsletter's link are there to be passed on.
 */
export function grantsAccess(link: string): boolean {
  const [, host = '', rest = ''] = /^https?:\/\/([^/?#]*)(.*)$/is.exec(urlDecoded(link)) ?? []
  if (!MAY_HOLD_KEY.test(rest)) return false
  const routes = rest.split(/[?#]/, 1)[0]!.split('/')
  return (
    ACCESS_HOST.test(host) ||
    ACCESS_FIELD.test(rest) ||
    routes.some((part) => ACCESS_ROUTE.test(part)) ||
    rest.split(/[/?&=#]/).some(isAccessWord)
  )
}

/** Rewrites what a pattern matches in a text, and what stands between the matches. */
export function mapMatches(
  text: string,
  pattern: RegExp,
  matched: (part: string) => string,
  between: (part: string) => string,
): string {
  let mapped = ''
  let end = 0
  for (const { 0: match, index } of text.matchAll(pattern)) {
    mapped += between(text.slice(end, index)) + matched(match)
    end = index + match.length
  }
  return mapped + between(text.slice(end))
}

/**
 * Masks a text except for the addresses of links that grant no access: an id there is as long and as mixed as a key, and
 * without it the link leads nowhere. What follows "#" is masked, because it is often a key.
 */
export function maskBesideLinks(text: string, mask: (part: string) => string): string {
  const maskLink = (link: string) => {
    if (grantsAccess(link)) return mask(link)
    const [address = ''] = link.split('#', 1)
    return address + mask(link.slice(address.length))
  }
  return mapMatches(text, LINK, maskLink, mask)
}
