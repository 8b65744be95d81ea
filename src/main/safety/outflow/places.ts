import { isLoopbackHost, normalizeHostname, parseHost } from '../gate/facts/hosts.ts'

/** Each first folder of these belongs to another product or user. */
const SHARED_DOMAINS = ['google.com', 'github.com', 'gitlab.com', 'bitbucket.org']

/** Returns null for app and service names, file paths and the addresses that only open an app. */
export function webAddress(text: string): URL | null {
  const url = URL.parse(text.trim())
  return url && /^(?:https?|wss?|ftp):$/.test(url.protocol) ? url : null
}

const hostOf = (url: URL) => normalizeHostname(url.hostname).replace(/^www\./, '')

export const isOnThisComputer = (url: URL): boolean => isLoopbackHost(hostOf(url))

/** "example.co.uk" for "www.shop.example.co.uk". */
export const domainOf = (url: URL): string => parseHost(hostOf(url)).domain ?? hostOf(url)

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
  search.yahoo.com qwant.com perplexity.ai`)

export const isMapSite = sites(`
  ${GOOGLE}/maps maps.${GOOGLE} maps.app.goo.gl maps.apple.com openstreetmap.org bing.com/maps waze.com here.com
  mapy.com citymapper.com rome2rio.com moovitapp.com`)

export const isTranslator = sites(`translate.${GOOGLE} deepl.com translate.yandex.com bing.com/translator`)

/** Documentation and encyclopedias. Their long addresses are well known, and tell the author of another page nothing. */
export const isReference = sites(`
  wikipedia.org wiktionary.org wikidata.org developer.mozilla.org learn.microsoft.com developer.apple.com
  developer.android.com docs.python.org docs.rs doc.rust-lang.org pkg.go.dev go.dev nodejs.org react.dev vuejs.org
  angular.dev svelte.dev typescriptlang.org docs.oracle.com docs.aws.amazon.com cloud.google.com kubernetes.io
  docs.docker.com postgresql.org dev.mysql.com sqlite.org docs.github.com npmjs.com registry.npmjs.org pypi.org
  crates.io stackoverflow.com electronjs.org w3.org rfc-editor.org arxiv.org`)
