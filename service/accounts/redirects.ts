import { type Reply, redirect } from '../http/endpoint.ts'
import { Refusal } from '../http/refusal.ts'
import type { ServiceSettings } from '../settings.ts'

const LOOPBACK = ['127.0.0.1', 'localhost', '[::1]']

/** Codes go to the application only: to a registered address, or to a listener on this machine. */
export function checkRedirect(address: string, { redirects }: ServiceSettings) {
  const url = URL.canParse(address) ? new URL(address) : undefined
  if (redirects.includes(address) || (url?.protocol === 'http:' && LOOPBACK.includes(url.hostname))) return
  throw new Refusal(400, 'redirect_not_allowed', `No sign-in may lead to "${address}".`)
}

export function sendBack(address: string, answer: Record<string, string | null>): Reply {
  const url = new URL(address)
  for (const [name, value] of Object.entries(answer)) if (value !== null) url.searchParams.set(name, value)
  return redirect(url.href)
}
