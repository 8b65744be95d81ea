/** Where a practice site is; its port is another at every start. */
export const siteAddress = (name: string, port = location.port) =>
  `http://${name}.localhost${port && `:${port}`}/`

/** The address for what a person typed in the browser; words that are none are searched for. */
export function addressOf(typed: string, port = location.port): string {
  const text = typed.trim()
  if (!text) return siteAddress('start', port)
  const [, site, path] = /^(?:http:\/\/)?([a-z]+)\.localhost(?:\/(.*))?$/i.exec(text) ?? []
  if (site) return siteAddress(site, port) + (path ?? '')
  if (/^[a-z][a-z\d+.-]*:(?!\d)/i.test(text) && URL.canParse(text)) return text
  if (/^[\w-]+(\.[\w-]+)*(:\d+)?(\/|$)/.test(text) && /[.:]/.test(text)) return `http://${text}`
  return `${siteAddress('start', port)}?q=${encodeURIComponent(text)}`
}
