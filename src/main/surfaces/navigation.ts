import { urlDecoded } from '../../shared/util/url-decoded.ts'

/** Whether the navigation stays on the page's own document. */
export function allowNavigation(currentUrl: string, targetUrl: string): boolean {
  if (targetUrl === '') return false
  if (targetUrl === currentUrl) return true
  const current = URL.parse(currentUrl)
  const target = URL.parse(targetUrl)
  if (!current || !target || current.protocol !== target.protocol) return false
  if (/^https?:$/.test(target.protocol)) return target.origin === current.origin
  return target.host === current.host && target.pathname === current.pathname
}

interface NavTarget {
  scheme: string
  /** The last part of the path; empty when there is none. */
  basename: string
}

/** Returns the only parts of an address that may be logged. */
export function describeNavTarget(address: string): NavTarget {
  const url = URL.parse(address)
  if (!url) {
    const scheme = /^([a-z][a-z0-9+.-]*):/i.exec(address)?.[1]
    return { scheme: scheme?.toLowerCase() ?? 'unknown', basename: '' }
  }
  const segments = url.pathname.startsWith('/') ? urlDecoded(url.pathname).split('/') : []
  return { scheme: url.protocol.slice(0, -1), basename: segments.findLast((part) => part !== '') ?? '' }
}

/** A window that a page requests opens in the user's browser or is denied. */
export function decideWindowOpen(address: string): 'external' | 'drop' {
  const protocol = URL.parse(address)?.protocol
  return protocol === 'http:' || protocol === 'https:' ? 'external' : 'drop'
}
