import { siteOfPublicName } from './site-names.ts'

/** A practice site's address. Its port differs at every start. */
export const siteAddress = (name: string, port = location.port) =>
  `http://${name}.localhost${port && `:${port}`}/`

/** An address as the browser writes it: short, and for a practice site without its port. */
export function shownAddress(address: string, port = location.port): string {
  const text = address.replace(/^http:\/\//, '')
  const [, site, path] = new RegExp(`^([a-z]+\\.localhost):${port}/(.*)$`).exec(text) ?? []
  return site ? site + (path && `/${path}`) : text
}

/** Returns the address for text typed in the browser. Text that is not an address becomes a search. */
export function addressOf(typed: string, port = location.port): string {
  const text = typed.trim()
  if (!text) return siteAddress('start', port)
  const [, site, path] = /^(?:https?:\/\/)?([a-z]+)\.localhost(?:\/(.*))?$/i.exec(text) ?? []
  if (site) return siteAddress(site, port) + (path ?? '')
  if (siteOfPublicName(text.split('/')[0]!)) return `https://${text}`
  if (/^[a-z][a-z\d+.-]*:(?!\d)/i.test(text) && URL.canParse(text)) return text
  if (/^[\w-]+(\.[\w-]+)*(:\d+)?(\/|$)/.test(text) && /[.:]/.test(text)) return `http://${text}`
  return `${siteAddress('start', port)}?q=${encodeURIComponent(text)}`
}
