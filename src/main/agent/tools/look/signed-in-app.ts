const AUTH_APP_HOST_RE =
  /^(?:app|admin|console|dashboard|portal|mail|calendar|drive|my)\.|\.(?:slack\.com|atlassian\.net|sharepoint\.com)$/
const AUTH_APP_PATH_RE = /^\/(?:account|admin|billing|dashboard|inbox|settings)(?:\/|$)/i
const AUTH_APP_SITE_PATH_RE = [
  [/^docs\.google\.com$/, /^\/(?:document|spreadsheets|presentation)\//],
  [/^github\.com$/, /^\/(?:notifications|pulls|issues)(?:\/|$)/],
  [/^(?:www\.)?linkedin\.com$/, /^\/(?:feed|messaging)(?:\/|$)/],
] as const

/**
 * Whether the page is shown only to a signed-in user, so that fetching its address gives a sign-in form. The address
 * is masked and has no scheme.
 */
export function isAuthenticatedAppUrl(address = ''): boolean {
  const url = URL.parse(`https://${address}`)
  if (!url) return false
  const { hostname, pathname } = url
  return (
    AUTH_APP_HOST_RE.test(hostname) ||
    AUTH_APP_PATH_RE.test(pathname) ||
    AUTH_APP_SITE_PATH_RE.some(([host, path]) => host.test(hostname) && path.test(pathname))
  )
}
