/** The fields of a reply that are checked, whether it was fetched directly or through the main process. */
export interface ArrivedReply {
  ok?: boolean
  status?: number
  headers: { get(name: string): string | null }
  redirected?: boolean
  /** The final address after redirects. */
  url?: string
}

/** Whether a captive portal answered in place of the requested host. */
export function isCaptivePortalResponse(reply: ArrivedReply, expectedHost?: string): boolean {
  const { ok, status, headers, redirected, url = '' } = reply
  if (!ok && status !== 511 && (ok !== undefined || status !== undefined)) return false
  if (headers.get('content-type')?.toLowerCase().includes('text/html')) return true
  const host = redirected && expectedHost && URL.parse(url)?.hostname
  return Boolean(host) && host !== expectedHost
}
