import { once } from 'node:events'
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { text } from 'node:stream/consumers'
import { messageOf } from '../../../shared/util/message-of.ts'
import { isDebugRun } from '../../config/debug-run.ts'
import { removeQuietly } from '../../storage/atomic-files.ts'
import { handleTraceRoute } from '../../telemetry/trace/routes.ts'
import { debugRequestRejection } from './request.ts'
import { makeDebugToken, writeDebugTokenFile } from './token.ts'

const DEBUG_PORT = 47811

export interface DebugReply {
  /** Default 200. */
  status?: number
  body: { ok: boolean; error?: string; [field: string]: unknown }
}

/** Takes the request's body. An error is answered with 500. */
export type DebugRoute = (body: string) => DebugReply | Promise<DebugReply>

/** By method and path: "POST /island-eval". */
export type DebugRoutes = Readonly<Record<string, DebugRoute>>

interface DebugServerOptions {
  /** The token's folder, which only this user may enter. */
  folder: string
  routes: DebugRoutes
  /** Another port is used when this one is taken. */
  port?: number
}

/** Whether this run was started to be driven and looked into by tools on this machine. */
let tokenFile: string | undefined

export function removeDebugServerToken(): void {
  if (tokenFile !== undefined) removeQuietly(tokenFile)
  tokenFile = undefined
}

function reply(response: ServerResponse, status: number, body: DebugReply['body']): void {
  // Serialised before the headers are sent: a script's value may have no JSON form, which needs another
  // status.
  const json = JSON.stringify(body)
  response.writeHead(status, { 'content-type': 'application/json' }).end(json)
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
    const { status = 200, body } = await route((await text(request)) || '{}')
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

/**
 * Starts the loopback debug server, in a debug run only. Anyone who can read the token file may use every
 * route. Returns the port.
 */
export async function startDebugServer({
  folder,
  routes,
  port = DEBUG_PORT,
}: DebugServerOptions): Promise<number | undefined> {
  if (!isDebugRun()) return undefined
  try {
    const token = makeDebugToken()
    tokenFile = writeDebugTokenFile(folder, token)
    const server = createServer((request, response) => void answer(request, response, { token, routes }))
    server.unref()
    const taken = await listen(server, port).catch(() => listen(server, 0))
    console.log(`[jarn-debug] listening on http://127.0.0.1:${taken}; the token is in ${tokenFile}`)
    return taken
  } catch (error) {
    removeDebugServerToken()
    console.warn('[jarn-debug] the debug server did not start:', error)
    return undefined
  }
}
