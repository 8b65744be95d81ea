/*
 * Checks a typed server address step by step and returns either a normalised address or a message
 * to show the user. The first rule that fails decides the message, so the order matters: the text
 * is examined before it is parsed, and the scheme before the host. Plain http passes only for the
 * listed loopback hosts.
 */
import { isLocalName, isPrivateAddress, LOOPBACK_HOSTS } from './private-address.ts'

export const NOT_PUBLIC = 'Jarn only adds servers on the internet or on this Mac (localhost).'
const URL_MAX = 2048
const KEY_MARKER = /^(?:key|tok|sk|pk|rk|ghp|xox[a-z])[_-]/i

export type CheckedServerUrl =
  { ok: true; url: string; host: string; loopback: boolean } | { ok: false; error: string }

/** Whether a path segment looks like a key or token. */
function secretLike(segment: string): boolean {
  let text = segment
  try {
    text = decodeURIComponent(segment)
  } catch {
    // It is judged as typed.
  }
  // Needs at least 20 characters and either a letter with a digit or a known prefix. A long name
  // of plain words, such as my-long-server-name-here, passes as harmless.
  return /^[\w.~+=-]{20,}$/.test(text) && ((/[a-z]/i.test(text) && /\d/.test(text)) || KEY_MARKER.test(text))
}

const refused = (error: string): CheckedServerUrl => ({ ok: false, error })

/** Decides whether the server address that the user typed may be saved. */
export function checkServerUrl(typed: unknown): CheckedServerUrl {
  const text = typeof typed === 'string' ? typed.trim() : ''
  if (!text) return refused('Type the server address.')
  if (text.length > URL_MAX) return refused('That address is too long.')
  // Placeholders are also caught in their percent-encoded form.
  if (/\$\{|\{\{|%7B%7B|\$%7B/i.test(text))
    return refused('Fill in the parts of the address in braces first.')
  const url = URL.parse(text)
  if (!url) return refused('That is not a web address. It should start with https://.')
  if (url.username || url.password) {
    return refused(
      'Leave the name and password out of the address. Jarn asks for a sign-in or a key instead.',
    )
  }
  const { protocol, hostname: host, pathname, origin } = url
  const loopback = LOOPBACK_HOSTS.includes(host)
  if (protocol !== 'https:' && !(protocol === 'http:' && loopback))
    return refused('Use an address that starts with https://.')
  // Tests the typed text, because a lone ? or # leaves the parsed query and fragment empty.
  if (/[?#]/.test(text)) return refused('Use the address without anything after ? or #.')
  if (!loopback && (isPrivateAddress(host) || isLocalName(host))) return refused(NOT_PUBLIC)
  if (pathname.split('/').some(secretLike)) {
    return refused(
      'That address looks like it holds a key. Jarn keeps keys only in its secure store, so it will not save this address.',
    )
  }
  return { ok: true, url: pathname === '/' ? origin : origin + pathname, host, loopback }
}
