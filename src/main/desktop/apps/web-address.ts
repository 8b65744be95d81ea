import { isLocalName, isPrivateAddress } from '../../network/private-address.ts'

const SECURE_PORT = /^[^/?#]*:8?443(?!\d)/

/** Parses a web address that may lack its scheme. Development servers and devices at home seldom speak https. */
export function parseWebAddress(text: string): URL | null {
  if (/^https?:\/\//i.test(text)) return URL.parse(text)
  const url = URL.parse(`https://${text}`)
  if (url && !SECURE_PORT.test(text) && (isLocalName(url.hostname) || isPrivateAddress(url.hostname)))
    url.protocol = 'http:'
  return url
}
