/*
 * Finds the icon of a local site and returns it as a data URL, or null. A lookup reads the page,
 * then tries its declared icons, the icons of its manifest and /favicon.ico, one after another,
 * and stops at the first that yields an image. The resolver keeps the promise of each lookup by
 * address, so callers that come while it runs share it.
 */
import { ATTRIBUTES, withoutComments } from '../../../../shared/page-text/markup.ts'
import { attributeOf, attributePattern } from '../../../../shared/page-text/page-links.ts'
import { asObject, parseJson } from '../../../../shared/util/json.ts'
import { setNewest } from '../../../../shared/util/set-newest.ts'
import { createFetchResource } from '../../../projects/icons/fetch-resource.ts'
import { IMAGE_MAX_BYTES, normalizeProjectIcon } from '../../../projects/icons/normal-icon.ts'
import { localFetch } from './local-fetch.ts'
import { safeSvg } from './safe-svg.ts'

const PAGE_MAX_BYTES = 512_000
const TIMEOUT_MS = 4500
const REQUEST_TIMEOUT_MS = 1200
const PENDING_MAX = 32
/**
 * Holds for null as well: a site without an icon is not asked again until this time is over.
 */
const TTL_MS = 5 * 60_000
const CACHED_MAX = 128
const ICONS_MAX = 4
const LINK = new RegExp(`<link\\s(${ATTRIBUTES})>`, 'gi')
const [HREF, REL] = [attributePattern('href'), attributePattern('rel')]

/** The addresses that a page declares for its icons, best first, and for its manifest. */
function declarations(html: string): { icons: string[]; manifest?: string } {
  const links = [...withoutComments(html).matchAll(LINK)].flatMap(([, attributes = '']) => {
    const href = attributeOf(attributes, HREF)
    return href ? [{ href, rel: attributeOf(attributes, REL).toLowerCase().split(/\s+/) }] : []
  })
  const withRel = (...names: string[]) =>
    links.filter(({ rel }) => names.some((name) => rel.includes(name))).map(({ href }) => href)
  // A rel of "shortcut icon" was split into two names, so it counts as "icon". The Set below drops
  // repeated addresses before the limit applies, so a duplicate takes none of the four places.
  const icons = [...withRel('icon'), ...withRel('apple-touch-icon', 'apple-touch-icon-precomposed')]
  return { icons: [...new Set(icons)].slice(0, ICONS_MAX), manifest: withRel('manifest')[0] }
}

/**
 * Bytes are first read as SVG text. Those of a PNG don't start with "<svg", so safeSvg gives null
 * and they go on to normalizeProjectIcon.
 */
async function normalizeLiveSiteIcon(bytes: Buffer): Promise<string | null> {
  const svg = safeSvg(bytes.toString())
  return svg
    ? `data:image/svg+xml;base64,${Buffer.from(svg).toString('base64')}`
    : normalizeProjectIcon(bytes)
}

async function lookUp(site: string): Promise<string | null> {
  const signal = AbortSignal.timeout(TIMEOUT_MS)
  const fetchResource = createFetchResource(localFetch(new URL(site).origin))
  const read = (link: string, base: string, maxBytes: number) => {
    const url = URL.parse(link, base)?.href
    // A request ends after 1200 ms or when the 4500 ms of the whole lookup are over, whichever
    // comes first. One slow file thus leaves time for the next.
    const stop = AbortSignal.any([signal, AbortSignal.timeout(REQUEST_TIMEOUT_MS)])
    // A failed request or an unusable link becomes null, so the search goes on with the next
    // candidate.
    return url ? fetchResource(url, stop, maxBytes).catch(() => null) : null
  }
  async function firstImage(links: readonly string[], base: string): Promise<string | null> {
    for (const link of links) {
      const file = await read(link, base, IMAGE_MAX_BYTES)
      const image = file && (await normalizeLiveSiteIcon(file.bytes))
      if (image) return image
    }
    return null
  }

  // An empty link resolves to the site's own address. When the page can't be read, there are no
  // declarations, and the search still reaches /favicon.ico.
  const page = await read('', site, PAGE_MAX_BYTES)
  const { icons, manifest } = declarations(page?.bytes.toString() ?? '')
  const declared = await firstImage(icons, page?.url ?? site)
  if (declared) return declared
  const file = manifest ? await read(manifest, page?.url ?? site, PAGE_MAX_BYTES) : null
  const listed = asObject(parseJson(file?.bytes.toString() ?? ''))?.icons
  // The limit counts raw entries, so one without a usable src still takes one of the four places.
  const sources = (Array.isArray(listed) ? listed.slice(0, ICONS_MAX) : []).map((icon) => asObject(icon)?.src)
  const ofManifest = await firstImage(
    sources.filter((src) => typeof src === 'string'),
    file?.url ?? site,
  )
  return ofManifest ?? firstImage(['/favicon.ico'], site)
}

/** Finds the icons of dev servers on this computer. The caller checks that the address is listed. */
export function createLiveSiteIconResolver({ now = Date.now } = {}) {
  const icons = new Map<string, { until: number; icon: Promise<string | null> }>()
  let pending = 0

  return function siteIcon(site: string): Promise<string | null> {
    const known = icons.get(site)
    if (known && now() < known.until) return known.icon
    // This null isn't stored, so a later call can try again once fewer lookups run.
    if (pending >= PENDING_MAX) return Promise.resolve(null)
    pending++
    // lookUp is async, so even an address that can't be parsed rejects instead of throwing here.
    // The order of catch and finally gives a promise that never rejects and lowers the count once
    // in either case.
    const icon = lookUp(site)
      .catch(() => null)
      .finally(() => pending--)
    // Stored before the lookup ends, which is what lets concurrent calls share it. The five
    // minutes count from its start.
    setNewest(icons, site, { until: now() + TTL_MS, icon }, CACHED_MAX)
    return icon
  }
}
