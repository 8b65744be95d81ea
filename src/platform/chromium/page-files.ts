import { readFile } from 'node:fs/promises'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { findPageFile, pageFileHeaders } from '../page-files.ts'

/** Serves the file that `find` returns. When it throws, there is none. */
async function serve(find: () => Promise<string>, request: IncomingMessage, response: ServerResponse) {
  const refuse = (status: number) => response.writeHead(status).end()
  if (request.method !== 'GET' && request.method !== 'HEAD') return refuse(405)
  try {
    const file = await find()
    const content = await readFile(file)
    response.writeHead(200, { ...pageFileHeaders(file), 'content-length': content.length })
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
    () => findPageFile(folder, new URL(request.url ?? '/', 'http://localhost').pathname),
    request,
    response,
  )
