import { isLoopbackHost, normalizeHostname, parseHost } from '../gate/facts/hosts.ts'

/** Each first folder of these belongs to another product or user. */
export const SHARED_DOMAINS: readonly string[] = ['google.com', 'github.com', 'gitlab.com', 'bitbucket.org']

const BARE_ADDRESS =
  /^(?:(?:[\p{L}\d_-]+\.)+(?:\p{L}{2,}|xn--[a-z\d-]+)\.?|localhost|(?:\d{1,3}\.){3}\d{1,3}|\[[a-f\d:.]+\])(?::\d+)?(?:[/\\?#]\S*)?$/iu
/** The link of a meeting app and the path of a network folder: opening one connects to the server that it names. */
const SERVER_LINK = /^(?:(?:zoommtg|msteams):\/*|file:\/{2,}|\\\\)(?=(?:[\w-]+\.)+[\w-]+[\\/])/i

/**
 * Accepts an address without its scheme. Returns null for the names of apps and services, for paths, and for addresses
 * that only open an app.
 */
export function webAddress(given: string): URL | null {
  const text = given.trim().replace(SERVER_LINK, 'https://')
  const url = URL.parse(BARE_ADDRESS.test(text) ? `https://${text}` : text)
  return url && /^(?:https?|wss?|ftp):$/.test(url.protocol) ? url : null
}

const hostOf = (url: URL) => normalizeHostname(url.hostname).replace(/^www\./, '')

export const isOnThisComputer = (url: URL): boolean => isLoopbackHost(hostOf(url))

/** "example.co.uk" for "www.shop.example.co.uk". */
export function domainOf(url: URL): string {
  const host = hostOf(url)
  // A label of more than 63 characters has no place in a host name, but a look-up may still send it.
  return parseHost(host).domain ?? /[^.]+\.[a-z-]+$/.exec(host)?.[0] ?? host
}

/** Equal for two addresses, or names, of the same place. */
export function placeOf(from: string): string {
  const url = webAddress(from)
  if (!url) return from.trim().toLowerCase()
  const domain = domainOf(url)
  return SHARED_DOMAINS.includes(domain) ? `${hostOf(url)}/${url.pathname.split('/')[1]}` : domain
}

/** A group of sites, each a host, which may be followed by the start of a path. */
export function sites(addresses: string): (url: URL) => boolean {
  const names = addresses.trim().replaceAll('.', String.raw`\.`).split(/\s+/).join('|')
  const pattern = new RegExp(`^(?:[\\w-]+\\.)*(?:${names})(?:/|$)`)
  return (url) => pattern.test(hostOf(url) + url.pathname)
}

const GOOGLE = 'google.(?:com?.)?[a-z]{2,3}'

export const isSearchSite = sites(`
  ${GOOGLE}/search duckduckgo.com bing.com/(?:search|shop) ecosia.org search.brave.com startpage.com kagi.com
  search.yahoo.com qwant.com perplexity.ai youtube.com/results github.com/search stackoverflow.com/search`)

export const isMapSite = sites(`
  ${GOOGLE}/maps maps.${GOOGLE} maps.app.goo.gl maps.apple.com openstreetmap.org bing.com/maps waze.com here.com
  mapy.com citymapper.com rome2rio.com moovitapp.com uber.com lyft.com bolt.eu bahn.de thetrainline.com`)

export const isTranslator = sites(`translate.${GOOGLE} deepl.com translate.yandex.com bing.com/translator`)

/** Documentation, encyclopedias and public data. Their long addresses are well known, and tell the author of another page nothing. */
export const isReference = sites(`
  wikipedia.org wiktionary.org wikidata.org developer.mozilla.org learn.microsoft.com developer.apple.com
  developer.android.com docs.python.org docs.rs doc.rust-lang.org pkg.go.dev go.dev nodejs.org react.dev vuejs.org
  angular.dev svelte.dev typescriptlang.org docs.oracle.com docs.aws.amazon.com cloud.google.com kubernetes.io
  docs.docker.com postgresql.org dev.mysql.com sqlite.org docs.github.com npmjs.com registry.npmjs.org pypi.org
  crates.io stackoverflow.com electronjs.org w3.org rfc-editor.org arxiv.org api.github.com raw.githubusercontent.com
  open-meteo.com wttr.in frankfurter.dev api.crossref.org`)
