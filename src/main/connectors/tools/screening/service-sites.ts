import { parse } from 'tldts'
import type { ConnectorCatalogEntry } from '../../../../shared/connectors/catalog-entry.ts'
import { matchesHostSuffix } from '../../../safety/gate/facts/hosts.ts'

/** Standards and documents that any description may refer to. */
const SHARED_DOMAINS =
  `json-schema.org schema.org w3.org ietf.org rfc-editor.org iana.org iso.org unicode.org wikipedia.org mozilla.org
  modelcontextprotocol.io github.com githubusercontent.com`.split(/\s+/)
/** Stand for an address of the user's own. */
const PLACEHOLDER_DOMAINS =
  `example.com example.org example.net example test invalid localhost 127.0.0.1 acme.com company.com yourcompany.com
  mycompany.com domain.com yourdomain.com mydomain.com email.com mysite.com yoursite.com site.com website.com
  test.com contoso.com fabrikam.com`.split(/\s+/)

const isAmong = (domains: readonly string[], host: string) =>
  domains.some((domain) => matchesHostSuffix(host, domain))

/** The name of a site: "notion" for www.notion.so. A customer of a hosting service has a site of its own. */
const siteName = (host: string, allowPrivateDomains = true) =>
  parse(host, { allowPrivateDomains }).domainWithoutSuffix || host

type SiteFields = 'id' | 'endpoint' | 'readOnlyEndpoint' | 'authServer' | 'sites'

/** A server that runs on this computer has no site of its own, so the name that the user gave it counts as one. */
const sitesInName = (name: string) => name.toLowerCase().match(/[a-z\d]{4,}/g) ?? []

/** The names of a service's own sites, without their endings, because many use several: notion.so and notion.com. */
export function sitesOf(
  { id, endpoint, readOnlyEndpoint, authServer, sites = [] }: Pick<ConnectorCatalogEntry, SiteFields>,
  nameFromUser = '',
): ReadonlySet<string> {
  const hosts = [endpoint, readOnlyEndpoint, authServer].map((address) => URL.parse(address ?? '')?.hostname)
  const names = [...hosts, ...sites].flatMap((host) => (host ? siteName(host) : []))
  return new Set([id, ...names, ...sitesInName(nameFromUser)])
}

export const isOwnSite = (host: string, sites: ReadonlySet<string>): boolean =>
  sites.has(siteName(host)) || sites.has(siteName(host, false))

export const isPlaceholder = (host: string): boolean => isAmong(PLACEHOLDER_DOMAINS, host)

/** Whether a description of the service's tools may refer to this host. */
export const allowedHost = (host: string, sites: ReadonlySet<string>): boolean =>
  isOwnSite(host, sites) || isPlaceholder(host) || isAmong(SHARED_DOMAINS, host)
