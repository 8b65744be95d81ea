import { realpath } from 'node:fs/promises'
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

/** Returns the file that a page's request names by its path. Throws when the folder has no such file. */
export async function findPageFile(folder: string, pathname: string): Promise<string> {
  // Symbolic links are resolved first, so that none can escape the folder.
  const [root, file] = await Promise.all([
    realpath(folder),
    realpath(join(folder, decodeURIComponent(pathname))),
  ])
  if (!file.startsWith(root + sep)) throw new Error('outside the folder')
  return file
}

export const pageFileHeaders = (file: string): Record<string, string> => ({
  'content-type': types[extname(file)] ?? 'application/octet-stream',
  // The next build may serve other files under the same address.
  'cache-control': 'no-store',
  'x-content-type-options': 'nosniff',
})
