import { randomUUID } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import { extname } from 'node:path'
import { app, protocol } from 'electron'
import { findPageFile, pageFileHeaders } from '../page-files.ts'
import { PAGE_SCHEME } from '../page-scheme.ts'

/** Serves the application's own pages. To be called once, before the application is ready. */
export function createPageProtocol(folder: string) {
  /** The files outside the folder, by their path in the pages' addresses. */
  const shared = new Map<string, string>()

  async function answer({ url }: Request): Promise<Response> {
    try {
      const { pathname } = new URL(url)
      const file = shared.get(pathname) ?? (await findPageFile(folder, pathname))
      return new Response(await readFile(file), { headers: pageFileHeaders(file) })
    } catch {
      return new Response(null, { status: 404 })
    }
  }

  protocol.registerSchemesAsPrivileged([
    {
      scheme: PAGE_SCHEME,
      // The last one is for sound and video.
      privileges: { standard: true, secure: true, supportFetchAPI: true, codeCache: true, stream: true },
    },
  ])
  void app.whenReady().then(() => protocol.handle(PAGE_SCHEME, answer))

  return {
    /** Serves a file to the pages, and returns its address there. */
    share(file: string): string {
      const address = `/${randomUUID()}${extname(file)}`
      shared.set(address, file)
      return address
    },
  }
}
