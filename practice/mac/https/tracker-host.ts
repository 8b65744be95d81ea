import type { IncomingMessage, ServerResponse } from 'node:http'
import { join } from 'node:path'
import { json } from 'node:stream/consumers'

/** These play the service of the catalog that has the name of their host, so that its card can be connected. */
const TRACKER = { host: 'mcp.linear.app', authHost: 'auth.practice-tracker.net', asksUser: true }
const SQUARE = { host: 'mcp.squareup.com', authHost: 'auth.practice-square.net', asksUser: true }
const CHARGEBEE = { host: 'harbour.mcp.chargebee.com' }
const ISSUES = 12

/**
 * Keeps the cookies of the one browser here, because Chromium stores none for the pages in the practice browser's
 * frames.
 */
function createCookieJar() {
  const cookies = new Map<string, string>()
  return function exchangeCookies(request: IncomingMessage, response: ServerResponse): void {
    request.headers.cookie = [...cookies].map(([name, value]) => `${name}=${value}`).join('; ')
    const writeHead = response.writeHead.bind(response) as (...args: unknown[]) => ServerResponse
    response.writeHead = (...args: unknown[]) => {
      for (const line of [response.getHeader('set-cookie') ?? []].flat()) {
        const [, name = '', value = ''] = /^([^=]+)=([^;]*)/.exec(String(line)) ?? []
        if (value) cookies.set(name, value)
        else cookies.delete(name)
      }
      return writeHead(...args)
    }
  }
}

interface Control {
  saveDescription?: string
  next?: 'answer' | 'hang' | 'lose reply'
  expireTokens?: true
}

interface PlayedService {
  handle(request: IncomingMessage, response: ServerResponse): void
  state: object
  contents?: object
  requests: string[]
  calls: object[]
  expireTokens?(): void
}

const adapterIn = async (folder: string, name: string) =>
  (await import('../../tracker/file-adapter.ts')).createFileAdapter(join(folder, name))

async function loadTracker(folder: string): Promise<PlayedService> {
  const { createTracker } = await import('../../tracker/tracker.ts')
  const adapter = await adapterIn(folder, 'tracker.json')
  const { issues, ...service } = createTracker({ ...TRACKER, adapter, issueCount: ISSUES })
  return { ...service, contents: { issues } }
}

async function loadSquare(folder: string): Promise<PlayedService> {
  const { createSquare } = await import('../../tracker/square.ts')
  const { rows, ...service } = createSquare({ ...SQUARE, adapter: await adapterIn(folder, 'square.json') })
  return { ...service, contents: { rows } }
}

const loadChargebee = async (): Promise<PlayedService> =>
  (await import('../../tracker/chargebee.ts')).createChargebee()

function createServiceHost(
  { host, authHost }: { host: string; authHost?: string },
  load: () => Promise<PlayedService>,
) {
  // Loaded at the first request, to keep it out of the start.
  let service: Promise<PlayedService> | undefined
  const exchangeCookies = createCookieJar()

  async function answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    service ??= load()
    const { handle, state, contents, requests, calls, expireTokens } = await service
    // Lets a test or a developer see what the service holds, and make it fail.
    if (request.url !== '/control') {
      if (request.headers.host === authHost) exchangeCookies(request, response)
      return handle(request, response)
    }
    if (request.method === 'POST') {
      const { expireTokens: expires, ...changes } = (await json(request)) as Control
      Object.assign(state, changes)
      if (expires) expireTokens?.()
    }
    response.writeHead(200, { 'content-type': 'application/json' })
    response.end(JSON.stringify({ state, ...contents, requests, calls }))
  }

  const names = [host, ...(authHost ? [authHost] : [])]
  return {
    names,
    /** Returns false when the request is for another host. */
    serve(request: IncomingMessage, response: ServerResponse): boolean {
      if (!names.includes(request.headers.host ?? '')) return false
      answer(request, response).catch((error) => response.writeHead(500).end(String(error)))
      return true
    },
  }
}

/** The https hosts of the played services that have an MCP server. Sign-ins are kept in the folder. */
export const createTrackerHosts = (folder: string) => [
  createServiceHost(TRACKER, () => loadTracker(folder)),
  createServiceHost(SQUARE, () => loadSquare(folder)),
  createServiceHost(CHARGEBEE, loadChargebee),
]
