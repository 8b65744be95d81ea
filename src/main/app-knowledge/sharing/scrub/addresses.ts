import { getDomain } from 'tldts'
import { asObject } from '../../../../shared/util/json.ts'
import { wordSet } from '../../../../shared/util/words.ts'
import { type CrowdCount, isOwnText, type LabelAllowlist } from './labels.ts'
import { hasPersonalShape } from './personal-shapes.ts'
import { GENERIC_ROUTE_SEGMENTS } from './words.ts'

export const SEGMENT_SLOT = '{seg}'
/** Subdomains that name a part of a service. Any other may name a person or a company. */
const SERVICE_SUBDOMAINS = wordSet('www app api docs console dashboard studio mail calendar drive')
const PRIVATE_HOST = /^$|^localhost$|^\d+(?:\.\d+){3}$|\.local$|:/
const SCHEME = /^[a-z][a-z\d+.-]*:\/\//i

const urlOf = (address: string) => URL.parse(SCHEME.test(address) ? address : `https://${address}`)

function decoded(segment: string): string {
  try {
    return decodeURIComponent(segment)
  } catch {
    return segment
  }
}

/** Returns the address with a slot in place of whatever may name a person, a company or a document, or null. */
export function scrubUrl(
  address: string,
  { allowlist, bundleId }: { allowlist: LabelAllowlist; bundleId: string },
): string | null {
  const url = address.trim() && urlOf(address.trim())
  if (!url) return null
  const host = url.hostname.toLowerCase().replace(/\.$/, '')
  if (PRIVATE_HOST.test(host)) return null

  function scrubSegment(segment: string): string {
    const text = decoded(segment)
    const form = text.toLowerCase()
    const isStructural = GENERIC_ROUTE_SEGMENTS.has(form) || isOwnText(allowlist, bundleId, form)
    return isStructural && !hasPersonalShape(text) ? form : SEGMENT_SLOT
  }

  const isWeb = /^https?:$/.test(url.protocol)
  const domain = getDomain(host)
  if (!domain && isWeb) return null
  const subdomains = domain ? host.slice(0, -domain.length).split('.').filter(Boolean) : []
  // In a link to an application, such as "notes://new", the first word of the route stands in the host's place.
  const scrubbedHost = domain
    ? [...subdomains.map((label) => (SERVICE_SUBDOMAINS.has(label) ? label : '*')), domain].join('.')
    : scrubSegment(host)
  const segments = url.pathname.split('/').filter(Boolean).map(scrubSegment)
  return (isWeb ? '' : `${url.protocol}//`) + [scrubbedHost, ...segments].join('/')
}

/** The hosts of known sites, each with and without a leading "www.". */
export function buildSites(source: unknown): ReadonlySet<string> {
  return new Set(
    [source].flat().flatMap((site) => {
      const { origin, host } = asObject(site) ?? { origin: site }
      const name = urlOf(String(origin ?? host ?? ''))?.hostname.toLowerCase()
      return name ? [name, name.replace(/^www\./, '')] : []
    }),
  )
}

interface SurfaceRules {
  allowlist: LabelAllowlist
  bundleId: string
  sites: ReadonlySet<string>
  crowd?: CrowdCount
  minUsers: number
}

/** Returns a word such as "native" as it is, the host of a public site, and null for a private one. */
export function scrubSurface(surface: string, rules: SurfaceRules): string | null {
  if (/^[a-z\d-]+$/.test(surface)) return surface
  const host = scrubUrl(surface, rules)?.split('/')[0]
  if (!host) return null
  const bare = host.replace(/^(?:\*|www)\./, '')
  const { sites, crowd, minUsers } = rules
  const isPublic = sites.has(host) || sites.has(bare) || (crowd && crowd('host', bare) >= minUsers)
  return isPublic ? host : null
}
