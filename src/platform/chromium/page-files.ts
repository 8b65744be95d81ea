import { readFile, realpath } from 'node:fs/promises'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { extname, join, sep } from 'node:path'

const types: Record<string, string> = {
  '.css': 'text/css; charset=utf-8',
  '.gif': 'image/gif',
  '.html': 'text/html; charset=utf-8',
  '.jpg': 'image/jpeg',
  '.js': 'text/javascript; charset=utf-8',
  '.json': 'application/json',
  '.mp3': 'audio/mpeg',
  '.mov': 'video/quicktime',
  '.mp4': 'video/mp4',
  '.ogg': 'audio/ogg',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.ttf': 'font/ttf',
  '.wasm': 'application/wasm',
  '.wav': 'audio/wav',
  '.webm': 'video/webm',
  '.webp': 'image/webp',
  '.woff2': 'font/woff2',
}

/** Serves the file that `find` returns. When it throws, there is none. */
async function serve(find: () => Promise<string>, request: IncomingMessage, response: ServerResponse) {
  const refuse = (status: number) => response.writeHead(status).end()
  if (request.method !== 'GET' && request.method !== 'HEAD') return refuse(405)
  try {
    const file = await find()
    const content = await readFile(file)
    response.writeHead(200, {
      'content-type': types[extname(file)] ?? 'application/octet-stream',
      'content-length': content.length,
      // The next build may serve other files under the same address.
      'cache-control': 'no-store',
      'x-content-type-options': 'nosniff',
    })
    response.end(request.method === 'HEAD' ? undefined : content)
  } catch {
    refuse(404)
  }
}

export const serveFile = (file: string, request: IncomingMessage, response: ServerResponse) =>
  serve(async () => file, request, response)

/** Serves a file from the folder. Paths outside the folder are not found. */
export const servePageFile = (folder: string, request: IncomingMessage, response: ServerResponse) =>
  serve(
    async () => {
      const { pathname } = new URL(request.url ?? '/', 'http://localhost')
      // Symbolic links are resolved first, so that none can escape the folder.
      const [root, file] = await Promise.all([
        realpath(folder),
        realpath(join(folder, decodeURIComponent(pathname))),
      ])
      if (!file.startsWith(root + sep)) throw new Error('outside the folder')
      return file
    },
    request,
    response,
  )
