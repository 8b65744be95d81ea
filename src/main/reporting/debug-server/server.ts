import { once } from 'node:events'
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { messageOf } from '../../../shared/util/message-of.ts'
import { handleTraceRoute } from '../../telemetry/trace/routes.ts'
import { debugRequestRejection } from './request.ts'
import type { DebugRoutes } from './route.ts'
import { makeDebugToken, removeDebugServerToken, writeDebugTokenFile } from './token.ts'

const DEBUG_PORT = 47811
/** The largest body is a click dry run's, with its image in base64. */
const MAX_BODY_CHARS = 32_000_000

interface DebugServerOptions {
  /** The token's folder, which only this user may enter. */
  folder: string
  routes: DebugRoutes
  /** Another port is used when this one is taken. */
  port?: number
}

function reply(response: ServerResponse, status: number, body: unknown): void {
  // Serialised before the headers are sent: a script's value may have no JSON form, which needs another
  // status.
  const json = JSON.stringify(body ?? null)
  response.writeHead(status, { 'content-type': 'application/json' }).end(json)
}

/** Returns null for a body over the limit. It is still read to its end, so that the caller gets the reply. */
async function readBody(request: IncomingMessage): Promise<string | null> {
  let body: string | null = ''
  for await (const chunk of request.setEncoding('utf8') as AsyncIterable<string>)
    body = body !== null && body.length + chunk.length <= MAX_BODY_CHARS ? body + chunk : null
  return body
}

async function answer(
  request: IncomingMessage,
  response: ServerResponse,
  { token, routes }: { token: string; routes: DebugRoutes },
): Promise<void> {
  const { headers, method = '', url = '' } = request
  const rejection = debugRequestRejection(headers, method, token)
  if (rejection) return reply(response, rejection.code, { ok: false, error: rejection.error })
  if (handleTraceRoute(request, response)) return
  const name = `${method} ${url}`
  const route = Object.hasOwn(routes, name) ? routes[name] : undefined
  if (!route) return reply(response, 404, { ok: false, error: 'no such route' })
  try {
    const given = await readBody(request)
    if (given === null) return reply(response, 413, { ok: false, error: 'body too large' })
    const { status = 200, body } = await route(given || '{}')
    reply(response, status, body)
  } catch (error) {
    reply(response, 500, { ok: false, error: messageOf(error) })
  }
}

async function listen(server: Server, port: number): Promise<number> {
  server.listen({ host: '127.0.0.1', port })
  await once(server, 'listening')
  return (server.address() as AddressInfo).port
}

/** Starts the loopback debug server and returns its port. Anyone who can read the token file may use every route. */
export async function startDebugServer({
  folder,
  routes,
  port = DEBUG_PORT,
}: DebugServerOptions): Promise<number | undefined> {
  try {
    const token = makeDebugToken()
    const tokenFile = writeDebugTokenFile(folder, token)
    const server = createServer((request, response) => void answer(request, response, { token, routes }))
    server.unref()
    const taken = await listen(server, port).catch(() => listen(server, 0))
    console.log(`[jarn-debug] listening on http://127.0.0.1:${taken}; the token is in ${tokenFile}`)
    return taken
  } catch (error) {
    removeDebugServerToken(folder)
    console.warn('[jarn-debug] the debug server did not start:', error)
    return undefined
  }
}
