import { once } from 'node:events'
import { readdirSync, readFileSync } from 'node:fs'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { extname, join } from 'node:path'
import { DISK_PATH, type ServedDisk } from './apps/disk.ts'
import { serveDisk } from './home/serve-disk.ts'
import type { Shells } from './shells/shells.ts'
import { strippedSource } from './stripped-source.ts'

/** Jarn's pages and the practice sites are on other hosts, so that each has a process of its own. */
const screenHost = 'mac.localhost'
const start = '/screen/index.html'

const types: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.ts': 'text/javascript; charset=utf-8',
}

/** All that the screen's page loads, by its path: the sources beside this file that are no tests and no Node code. */
function readPageFiles(): Map<string, string> {
  const files = new Map<string, string>()
  for (const folder of ['screen', 'apps', 'apps/browser']) {
    for (const name of readdirSync(join(import.meta.dirname, folder))) {
      if (!types[extname(name)] || name.endsWith('.test.ts')) continue
      const source = readFileSync(join(import.meta.dirname, folder, name), 'utf8')
      if (/ from 'node:/.test(source)) continue
      files.set(`/${folder}/${name}`, name.endsWith('.ts') ? strippedSource(source) : source)
    }
  }
  // The first paint waits for all of this, so it loads in few round trips: the styles are inlined and the
  // modules are preloaded in parallel.
  const head = [...files].map(([path, text]) => {
    if (path.endsWith('.css')) return `<style>${text}</style>`
    return path.endsWith('.ts') ? `<link rel="modulepreload" href="${path}" />` : ''
  })
  files.set(
    start,
    files.get(start)!.replace('</head>', () => `${head.join('')}</head>`),
  )
  return files
}

/**
 * Serves the screen's page and returns its address. `other` handles requests for other hosts, and returns
 * false for an unknown one.
 */
export async function servePages(
  disk: ServedDisk,
  other: (request: IncomingMessage, response: ServerResponse) => boolean,
  upgrade?: Shells['upgrade'],
): Promise<string> {
  const files = readPageFiles()
  const server = createServer((request, response) => {
    const url = URL.parse(request.url ?? '/', `http://${request.headers.host}`)
    const file = url?.hostname === screenHost ? files.get(url.pathname) : undefined
    if (url?.hostname === screenHost && url.pathname === DISK_PATH) {
      void serveDisk(disk, url, request, response)
    } else if (url && file !== undefined) {
      response.writeHead(200, { 'content-type': types[extname(url.pathname)], 'cache-control': 'no-store' })
      response.end(file)
    } else if (url?.hostname === screenHost || !other(request, response)) {
      response.writeHead(404, { 'content-type': 'text/plain' }).end('There is no such page.')
    }
  })
  if (upgrade) server.on('upgrade', (request, connection, head) => void upgrade(request, connection, head))
  server.listen(0, '127.0.0.1')
  await once(server, 'listening')
  return `http://${screenHost}:${(server.address() as AddressInfo).port}${start}`
}
