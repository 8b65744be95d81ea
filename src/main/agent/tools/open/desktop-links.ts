import { parseAddress } from '../../names/url-key.ts'

export type DesktopLink =
  { kind: 'link'; url: string; app: string; scheme: string } | { kind: 'app'; app: string }

const WEB_MARKETING_PATH_RE =
  /^\/(?:about|blog|careers|changelog|community|contact|customers|docs|downloads?|enterprise|features|help|integrations|legal|login|method|pricing|privacy|product|security|signup|templates|terms)(?:\/|$)/i

const THE_APP = Symbol('the app itself')

interface Service {
  host: RegExp
  names: string[]
  hasMarketingPages?: true
  /** The app's own link for a page; null when the page stays in the browser. */
  linkFor(url: URL): string | typeof THE_APP | null
}

const isRoot = ({ pathname }: URL) => pathname === '/'
const pathAndQuery = ({ pathname, search }: URL) => pathname.replace(/^\/+/, '') + search

const SERVICES: readonly Service[] = [
  {
    host: /^(?:notion\.(?:so|com)|app\.notion\.com|.+\.notion\.site)$/,
    names: ['notion'],
    hasMarketingPages: true,
    linkFor(url) {
      const id =
        /[/-]([\da-f]{32})(?:\/|$)/i.exec(url.pathname)?.[1] ??
        /[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}/i.exec(url.pathname)?.[0].replaceAll('-', '')
      if (id) return `notion://www.notion.so/${id}`
      return isRoot(url) ? THE_APP : `notion://${url.host}${url.pathname}${url.search}${url.hash}`
    },
  },
  {
    host: /^linear\.app$/,
    names: ['linear'],
    hasMarketingPages: true,
    linkFor: (url) => (isRoot(url) ? THE_APP : `linear://${pathAndQuery(url)}`),
  },
  {
    host: /^figma\.com$/,
    names: ['figma'],
    hasMarketingPages: true,
    linkFor(url) {
      if (/^\/(?:file|design|board|proto|slides|deck)\//i.test(url.pathname))
        return `figma://${pathAndQuery(url)}`
      return /^\/(?:files(?:\/|$)|$)/.test(url.pathname) ? THE_APP : null
    },
  },
  {
    host: /^open\.spotify\.com$/,
    names: ['spotify'],
    linkFor(url) {
      const [, kind, id] =
        /^\/(?:intl-[a-z-]+\/)?(track|album|playlist|artist|episode|show|user)\/([a-z\d]+)/i.exec(
          url.pathname,
        ) ?? []
      if (kind) return `spotify:${kind.toLowerCase()}:${id}`
      const words = /^\/search\/([^/]+)/.exec(url.pathname)?.[1]
      if (words) return `spotify:search:${words}`
      return isRoot(url) ? THE_APP : null
    },
  },
  {
    host: /(?:^|\.)zoom\.us$/,
    names: ['zoom.us', 'zoom', 'zoom workplace'],
    linkFor(url) {
      const meeting = /^\/j\/(\d+)/.exec(url.pathname)?.[1]
      const passcode = url.searchParams.get('pwd')
      if (!meeting) return null
      return `zoommtg://zoom.us/join?confno=${meeting}${passcode ? `&pwd=${encodeURIComponent(passcode)}` : ''}`
    },
  },
  {
    host: /^app\.slack\.com$/,
    names: ['slack'],
    linkFor(url) {
      const [, team, channel] = /^\/client\/([a-z\d]+)(?:\/([a-z\d]+))?/i.exec(url.pathname) ?? []
      if (team) return channel ? `slack://channel?team=${team}&id=${channel}` : `slack://open?team=${team}`
      return isRoot(url) ? THE_APP : null
    },
  },
]

function findAvailableApp(availableApps: readonly string[], names: readonly string[]): string | undefined {
  const wanted = names.map((name) => name.toLowerCase())
  return availableApps
    .map((app) => app.trim().replace(/\.(?:app|exe|lnk)$/i, ''))
    .find((app) => wanted.includes(app.toLowerCase()))
}

/** How an installed desktop app would open a web address of its service. */
export function desktopAppLinkFor(
  address: string,
  availableApps: readonly string[],
): DesktopLink | undefined {
  const url = parseAddress(address)
  if (!url || !/^https?:$/.test(url.protocol)) return undefined
  const service = SERVICES.find(({ host }) => host.test(url.hostname.replace(/^www\./, '')))
  const app = service && findAvailableApp(availableApps, service.names)
  if (!app || (service.hasMarketingPages && WEB_MARKETING_PATH_RE.test(url.pathname))) return undefined
  const link = service.linkFor(url)
  if (link === THE_APP) return { kind: 'app', app }
  return link ? { kind: 'link', url: link, app, scheme: link.split(':', 1)[0]! } : undefined
}
