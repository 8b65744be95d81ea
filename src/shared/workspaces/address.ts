import { isSecretName } from '../redaction/scrub/shapes.ts'

const URL_MAX = 300
const SECRET_PARAM_RE = /(?:^|[_.-])(?:auth|code|jwt|key|otp|session(?:[_-]?id)?|sid|sig|signature|ticket)$/i

/** Removes credentials from an address. Returns an empty string for one that can't be reopened. */
export function sanitizeWorkspaceUrl(address: string): string {
  const url = URL.parse(address.trim())
  if (!url || !['http:', 'https:'].includes(url.protocol) || url.username || url.password) return ''
  url.hash = ''
  for (const name of [...url.searchParams.keys()])
    if (isSecretName(name) || SECRET_PARAM_RE.test(name)) url.searchParams.delete(name)
  return url.href.length <= URL_MAX ? url.href : ''
}

/** Returns the same key for all addresses of one page. */
export const tabKey = (address: string): string =>
  sanitizeWorkspaceUrl(address)
    .replace(/^https?:\/\/(?:www\.)?/, '')
    .replace(/\/$/, '')
