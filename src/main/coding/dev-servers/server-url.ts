import { stripVTControlCharacters } from 'node:util'

/** In the JSON of a transcript, the "n" of a line break stands right before an address that begins a line. */
const LOOPBACK_URL_RE =
  /(?:\b|(?<=\\[nrt]))(https?):\/\/(localhost|127\.0\.0\.1|0\.0\.0\.0|\[::1?\]):(\d{1,5})((?:[/?#][^\s"'`<>\\]*)?)/gi
const CONTEXT_RE =
  /\b(?:local|network|ready|listening|running|serving|served|started|available|dev(?:elopment)? server|server|vite|next(?:\.js)?|webpack|astro|nuxt|remix|expo|metro|preview)\b/i
const CONTEXT_BEFORE = 80
const CONTEXT_AFTER = 40
const ADDRESS_MAX = 2048

interface ServerUrl {
  url: string
  port: number
  /** Where the address stands in the text. */
  urlIndex: number
}

const isPort = (port: number) => port >= 1 && port <= 65_535

/** The last address that a dev server announces in a text. A link to one of its pages is none. */
export function extractDevServerUrl(text: string): ServerUrl | null {
  const plain = stripVTControlCharacters(text)
  for (const match of [...plain.matchAll(LOOPBACK_URL_RE)].reverse()) {
    const [whole, scheme = '', host = '', digits = '', rest = ''] = match
    const path = rest.replace(/[.,;)\]]+$/, '')
    const port = Number(digits)
    const around =
      plain.slice(Math.max(0, match.index - CONTEXT_BEFORE), match.index) +
      plain.slice(match.index + whole.length, match.index + whole.length + CONTEXT_AFTER)
    if (!/^\/*$/.test(path) || !isPort(port) || !CONTEXT_RE.test(around)) continue
    const shownHost = /^(?:0\.0\.0\.0|\[::\])$/.test(host) ? 'localhost' : host.toLowerCase()
    return { url: `${scheme.toLowerCase()}://${shownHost}:${port}/`, port, urlIndex: match.index }
  }
  return null
}

/** The loopback addresses at which a dev server's address can answer. Empty for every other host. */
export function devServerEndpoints(address: string): { host: string; port: number }[] {
  if (address.length > ADDRESS_MAX || !URL.canParse(address)) return []
  const { protocol, hostname, port: digits, username, password } = new URL(address)
  if (username || password || !/^https?:$/.test(protocol)) return []
  const port = Number(digits) || (protocol === 'https:' ? 443 : 80)
  const hosts: Record<string, string[]> = {
    localhost: ['127.0.0.1', '::1'],
    '127.0.0.1': ['127.0.0.1'],
    '[::1]': ['::1'],
  }
  return (hosts[hostname] ?? []).map((host) => ({ host, port }))
}
