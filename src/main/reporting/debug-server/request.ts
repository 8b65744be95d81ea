import type { IncomingHttpHeaders } from 'node:http'
import { debugTokenMatches } from './token.ts'

export const DEBUG_TOKEN_HEADER = 'x-jarn-debug-token'
const DEBUG_LOOPBACK_HOSTS = ['127.0.0.1', 'localhost', '[::1]']

interface DebugRejection {
  code: 401 | 403 | 415
  error: string
}

/** The host's name without its port; an IPv6 address keeps its brackets. */
function hostName(host: string): string {
  return host.startsWith('[') ? host.slice(0, host.indexOf(']') + 1) : host.split(':', 1)[0]!
}

function hasBody(headers: IncomingHttpHeaders): boolean {
  const length = Number(headers['content-length'])
  return (Number.isFinite(length) && length > 0) || headers['transfer-encoding'] !== undefined
}

/**
 * Returns why a request is refused, or undefined. Web pages are always refused, even with the token or
 * through DNS rebinding.
 */
export function debugRequestRejection(
  headers: IncomingHttpHeaders,
  method: string,
  token: string,
): DebugRejection | undefined {
  if (headers.origin !== undefined || headers.referer !== undefined)
    return { code: 403, error: 'browser requests are not accepted' }
  const host = headers.host?.trim().toLowerCase()
  if (!host) return { code: 403, error: 'host required' }
  if (!DEBUG_LOOPBACK_HOSTS.includes(hostName(host))) return { code: 403, error: 'host not allowed' }
  if (!debugTokenMatches(headers[DEBUG_TOKEN_HEADER], token)) return { code: 401, error: '' }
  const takesBody = ['POST', 'PUT'].includes(method.toUpperCase())
  const type = headers['content-type']?.trim().toLowerCase() ?? ''
  if (takesBody && hasBody(headers) && !type.startsWith('application/json'))
    return { code: 415, error: 'content-type must be application/json' }
  return undefined
}
