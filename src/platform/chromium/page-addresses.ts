import { existsSync } from 'node:fs'
import { basename, extname, join } from 'node:path'
import { isPageAddress, pageAddress } from '../page-scheme.ts'

/** Maps between an own page's address, which the application uses, and its URL on the page server. */
export interface PageAddresses {
  /** Returns the URL from which the practice Mac loads an address. Each `host` is a separate site. */
  served(address: string, host: string): string
  reported(address: string): string
}

export function createPageAddresses(folder: string, port: () => number): PageAddresses {
  return {
    served(address, host) {
      const { protocol, href, pathname, search, hash } = new URL(address)
      if (protocol === 'http:' || protocol === 'https:') return href
      if (!isPageAddress(href) || !existsSync(join(folder, decodeURIComponent(pathname))))
        throw Object.assign(new Error(`${address} is neither one of Jarn's pages nor a web address`), {
          code: 'ERR_FILE_NOT_FOUND',
        })
      return `http://${host}.localhost:${port()}${pathname}${search}${hash}`
    },
    reported(address) {
      const own = /^http:\/\/[\w-]+\.localhost:(\d+)\//.exec(address)
      return own && Number(own[1]) === port() ? pageAddress('') + address.slice(own[0].length) : address
    },
  }
}

/**
 * Picks a host name for a window after its page's name; further windows with the same page get a number.
 */
export function pickHost(address: string, taken: readonly string[]): string {
  if (!isPageAddress(address)) return 'web'
  const path = decodeURIComponent(new URL(address).pathname)
  const name = basename(path, extname(path))
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
  for (let number = 1; ; number++) {
    const host = number === 1 ? name : `${name}-${number}`
    if (!taken.includes(host)) return host
  }
}
