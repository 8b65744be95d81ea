/*
 * Checks an address before a browser is sent there, and returns either its normalized parts or a
 * refusal with a code and a message. The checks run from empty through unparsable and wrong scheme
 * to embedded credentials, and the first that fails gives the reason.
 */
import { normalizeHostname } from '../facts/hosts.ts'

export type NavigationCheck =
  { ok: true; href: string; host: string; origin: string } | { ok: false; error: string; why: string }

const refused = (why: string, error: string): NavigationCheck => ({ ok: false, error, why })

/** A browser is only sent to ordinary web addresses. */
export function validateNavigationUrl(text: string): NavigationCheck {
  if (!text.trim()) return refused('empty_url', 'Refused empty navigation URL.')
  const url = URL.parse(text.trim())
  // An address without a scheme, such as "shop.example/a", ends here, but "localhost:3000" parses
  // with "localhost:" as its scheme and is refused below.
  if (!url) return refused('invalid_url', 'Refused invalid URL.')
  if (url.protocol !== 'http:' && url.protocol !== 'https:') {
    return refused(
      'unsafe_url_scheme',
      `Refused unsafe URL scheme (${url.protocol}); only http: and https: are allowed.`,
    )
  }
  if (url.username || url.password) {
    return refused('credentialed_url', 'Refused credentialed URL; embedded username/password is not allowed.')
  }
  return { ok: true, href: url.href, host: normalizeHostname(url.hostname), origin: url.origin }
}
