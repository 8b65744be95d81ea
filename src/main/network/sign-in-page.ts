/**
 * Recognises sign-in pages from the address alone, first by words in the host or path, then by a
 * list of particular sites, and last by the names of query parameters.
 */
const SIGN_IN_HOST_RE =
  /^(?:accounts|login|signin|auth|sso|oauth|appleid|idmsa)\.|\.(?:okta|auth0|onelogin)\.com$/i
const SIGN_IN_PATH_RE =
  /(?:^|\/)(?:log[-_]?in|sign[-_]?in|sso|saml2?|oauth2?|authorize|two-factor|2fa|mfa)(?:[/.]|$)/i

/** Sign-in pages whose address has no word for it. */
const FURTHER_PAGES =
  /^(?:[\w-]+\.)*(?:id\.atlassian\.com|github\.com\/sessions?|linkedin\.com\/(?:checkpoint|authwall|uas)|facebook\.com\/checkpoint|slack\.com\/(?:workspace-signin|ssb)|login\.live\.com|myaccount\.google\.com\/signinoptions)(?:\/|$)/

export function isSignInPage({ hostname, pathname, searchParams: query }: URL): boolean {
  if (
    SIGN_IN_HOST_RE.test(hostname) ||
    SIGN_IN_PATH_RE.test(pathname) ||
    FURTHER_PAGES.test(hostname + pathname)
  )
    return true
  // A client_id alone is not enough: it must come with a redirect_uri.
  return query.has('oauth_token') || (query.has('client_id') && query.has('redirect_uri'))
}
