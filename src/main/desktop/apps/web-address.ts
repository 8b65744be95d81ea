import { isIP } from 'node:net'
import { isLocalName, withoutBrackets } from '../../network/private-address.ts'

const SECURE_PORT = /^[^/?#]*:8?443(?!\d)/

/**
 * Parses a web address that may lack its scheme. Development servers and devices at home seldom speak https, and few
 * certificates are for an IP address.
 */
export function parseWebAddress(text: string): URL | null {
  if (/^https?:\/\//i.test(text)) return URL.parse(text)
  const url = URL.parse(`https://${text}`)
  if (
    url &&
    !SECURE_PORT.test(text) &&
    (isLocalName(url.hostname) || isIP(withoutBrackets(url.hostname)) > 0)
  )
    url.protocol = 'http:'
  return url
}
