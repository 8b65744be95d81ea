import { existsSync } from 'node:fs'
import { basename, extname, join } from 'node:path'
import { fileURLToPath, pathToFileURL } from 'node:url'

/** Maps between a page's file address, which the application uses, and its URL on the page server. */
export interface PageAddresses {
  /** The address of a file in the folder of pages. */
  file(name: string): string
  /** Returns the URL from which the practice Mac loads an address. Each `host` is a separate site. */
  served(address: string, host: string): string
  reported(address: string): string
}

export function createPageAddresses(folder: string, port: () => number): PageAddresses {
  const root = pathToFileURL(join(folder, '/')).href
  return {
    file: (name) => new URL(encodeURI(name), root).href,
    served(address, host) {
      const { protocol, href } = new URL(address)
      if (protocol === 'http:' || protocol === 'https:') return href
      if (!href.startsWith(root) || !existsSync(fileURLToPath(href)))
        throw Object.assign(new Error(`${address} is neither one of Jarn's pages nor a web address`), {
          code: 'ERR_FILE_NOT_FOUND',
        })
      return `http://${host}.localhost:${port()}/${href.slice(root.length)}`
    },
    reported(address) {
      const own = /^http:\/\/[\w-]+\.localhost:(\d+)\//.exec(address)
      return own && Number(own[1]) === port() ? root + address.slice(own[0].length) : address
    },
  }
}

/**
 * Picks a host name for a window after its page's name; further windows with the same page get a number.
 */
export function pickHost(address: string, taken: readonly string[]): string {
  if (!address.startsWith('file:')) return 'web'
  const path = fileURLToPath(address)
  const name = basename(path, extname(path))
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
  for (let number = 1; ; number++) {
    const host = number === 1 ? name : `${name}-${number}`
    if (!taken.includes(host)) return host
  }
}
