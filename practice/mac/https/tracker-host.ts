import type { IncomingMessage, ServerResponse } from 'node:http'
import { join } from 'node:path'
import { json } from 'node:stream/consumers'

/** The tracker plays the service of the catalog that has this name, so that its card can be connected. */
const TRACKER_HOST = 'mcp.linear.app'
const SIGN_IN_HOST = 'auth.practice-tracker.net'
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

interface TrackerControl {
  saveDescription?: string
  next?: 'answer' | 'hang' | 'lose reply'
  expireTokens?: true
}

/** The https hosts of the practice tracker. Sign-ins are kept in the folder. */
export function createTrackerHost(folder: string) {
  async function load() {
    const [{ createTracker }, { createFileAdapter }] = await Promise.all([
      import('../../tracker/tracker.ts'),
      import('../../tracker/file-adapter.ts'),
    ])
    return createTracker({
      ...{ host: TRACKER_HOST, authHost: SIGN_IN_HOST, issueCount: ISSUES, asksUser: true },
      adapter: createFileAdapter(join(folder, 'tracker.json')),
    })
  }
  // Loaded at the first request, to keep it out of the start.
  let tracker: ReturnType<typeof load> | undefined
  const exchangeCookies = createCookieJar()

  async function answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    tracker ??= load()
    const { handle, state, issues, requests, expireTokens } = await tracker
    // Lets a test or a developer see what the tracker holds, and make it fail.
    if (request.url !== '/control') {
      if (request.headers.host === SIGN_IN_HOST) exchangeCookies(request, response)
      return handle(request, response)
    }
    if (request.method === 'POST') {
      const { expireTokens: expires, ...changes } = (await json(request)) as TrackerControl
      Object.assign(state, changes)
      if (expires) expireTokens()
    }
    response.writeHead(200, { 'content-type': 'application/json' })
    response.end(JSON.stringify({ state, issues, requests }))
  }

  const names = [TRACKER_HOST, SIGN_IN_HOST]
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
