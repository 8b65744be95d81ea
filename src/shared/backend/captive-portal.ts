/** What is read of a reply, whether it came here or through the main process. */
export interface ArrivedReply {
  ok?: boolean
  status?: number
  headers: { get(name: string): string | null }
  redirected?: boolean
  /** The address that answered in the end. */
  url?: string
}

/** Whether a network that wants its own sign-in first answered in the place of the host that was asked. */
export function isCaptivePortalResponse(reply: ArrivedReply, expectedHost?: string): boolean {
  const { ok, status, headers, redirected, url = '' } = reply
  if (!ok && status !== 511 && (ok !== undefined || status !== undefined)) return false
  if (headers.get('content-type')?.toLowerCase().includes('text/html')) return true
  const host = redirected && expectedHost && URL.parse(url)?.hostname
  return Boolean(host) && host !== expectedHost
}
