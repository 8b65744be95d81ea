import { urlDecoded } from '../../util/url-decoded.ts'

/** A web address within a text. It ends at what may separate it from a key, as in a table's row. */
export const LINK = /https?:\/\/[^\s<>"'`\\,;|{}]+/gi

/** Whole parts of a path behind which a key stands: "/api/", "/v2/", "/token/". */
const ACCESS_ROUTE =
  /^(?:2fa|api|auth(?:n|enticat(?:e|ion))?|authorize|callback|hooks?|keys?|magic|mfa|oauth2?|saml2?|sso|tokens?|v\d+)$/i
/** A word that signs in, resets or confirms, alone or with others: "reset_password", "verifyEmail", "wp-login.php". */
const ACCESS_WORD =
  /(?:^|[-.])(?:activat|(?:auto|magic)?log-?(?:in|out)|confirm|forgot|magic-?link|one-?time|otp(?![a-z])|passw|recover|reset|sign-?(?:in|out|up)|validat(?:e|ion)|verif(?:y|ication)|webhook)/i
const ACCESS_HOST = /^(?:[\w-]+\.)*?(?:api|auth|hooks?|log-?in|sign-?in|sso|webhooks?)\./i
/** A key in the place of a user's name, as for a repository. */
const KEY_AS_USER = /^[^:@]{16}[^@]*@/
/** A field with a key, a session, or what is exchanged for one. The "sid" of a shared video is a UUID. */
const ACCESS_FIELD =
  /[?&](?:auth|code|jwt|(?:[a-z]+-)*key|app_?key|[a-z]*sess(?:ion)?(?:_?id)?|sid(?!=[\da-f]{8}-)|ticket)=[^&#]{16}/i
/** A longer part, or one of several words, is a title or what was searched for, which may speak of a login. */
const ROUTE = /^[^\s+]{1,28}$/
/** Where neither a query's value nor a part of the path with a digit is this long, nothing can be a key. */
const MAY_BE_KEY = /[?#=][^&=?#]{6}|\/(?=[^/]*\d)[^/]{6}/g

const isAccessWord = (part: string) =>
  ROUTE.test(part) && ACCESS_WORD.test(part.replace(/_|(?<=[a-z\d])(?=[A-Z])/g, '-'))

/**
 * Whether a link lets in whoever has it: one that signs in, resets or confirms something, a webhook, or an API. An
 * invitation, a shared document and a newsletter's link are there to be passed on.
 */
export function grantsAccess(link: string): boolean {
  const [, host = '', rest = ''] = /^https?:\/\/([^/?#]*)(.*)$/is.exec(urlDecoded(link)) ?? []
  if (KEY_AS_USER.test(host)) return true
  const lastKey = [...rest.matchAll(MAY_BE_KEY)].at(-1)
  if (!lastKey) return false
  const [path = ''] = rest.split(/[?#]/, 1)
  // No key follows the title of a ticket, such as "12-reset-the-router".
  const isRoute = ({ 0: part, index }: RegExpExecArray) =>
    index < lastKey.index && (ACCESS_ROUTE.test(part) || isAccessWord(part))
  return (
    ACCESS_HOST.test(host) ||
    ACCESS_FIELD.test(rest) ||
    [...path.matchAll(/[^/]+/g)].some(isRoute) ||
    rest
      .slice(path.length)
      .split(/[/?&=#]/)
      .some(isAccessWord)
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
