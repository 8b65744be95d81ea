import { once } from 'node:events'
import { mkdirSync } from 'node:fs'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { pipeline } from 'node:stream/promises'
import { setTimeout as sleep } from 'node:timers/promises'
import { promisify } from 'node:util'
import { gunzip } from 'node:zlib'
import type { AuthRefusal, ServiceRefusal } from '../../src/shared/backend/protocol.ts'
import { createAccounts } from './accounts.ts'
import type { Outage } from './control-protocol.ts'
import { openDatabase } from './database.ts'
import { type Call, type Endpoint, json, type Method, type Reply, type Service } from './endpoint.ts'
import { findEndpoint } from './endpoints.ts'
import { createMailbox } from './mailbox.ts'
import { createOutages } from './outages.ts'
import { createRecords } from './records.ts'
import { Refusal } from './refusal.ts'
import { createRequestLog, requestName } from './request-log.ts'
import { DEFAULT_SETTINGS, type ServiceSettings } from './settings.ts'
import { createTickets } from './tickets.ts'

export type ServiceOptions = Pick<ServiceSettings, 'port' | 'folder'> & Partial<ServiceSettings>

/** The practice stand-in for the maker's backend. It can be reached from this machine only. */
export async function startService(
  options: ServiceOptions,
): Promise<{ port: number; close(): Promise<void> }> {
  const settings: ServiceSettings = { ...DEFAULT_SETTINGS, ...options }
  mkdirSync(settings.folder, { recursive: true, mode: 0o700 })
  const database = openDatabase(settings.folder)
  const { sql } = database
  const server = createServer()
  const address = () => `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  const tickets = createTickets(sql)
  const service: Service = {
    settings,
    address,
    sql,
    tickets,
    accounts: createAccounts(sql, settings),
    mailbox: createMailbox({ sql, tickets, address, log: settings.log }),
    records: createRecords(sql),
    outages: createOutages(),
    requests: createRequestLog(),
  }
  server.on('request', (request, response) => {
    serve(request, response, service).catch((error) => {
      settings.log(`a request failed: ${error.stack}`)
      response.destroy()
    })
  })

  try {
    server.listen(settings.port, '127.0.0.1')
    await once(server, 'listening')
  } catch (error) {
    database.close()
    if ((error as NodeJS.ErrnoException).code !== 'EADDRINUSE') throw error
    throw new Error(
      `Port ${settings.port} is taken: end the program that uses it, or name another port in JARN_SERVICE_PORT.`,
      { cause: error },
    )
  }
  return {
    port: (server.address() as AddressInfo).port,
    async close() {
      const closed = once(server, 'close')
      server.close()
      server.closeAllConnections()
      await closed
      database.close()
    },
  }
}

async function serve(request: IncomingMessage, response: ServerResponse, service: Service) {
  const url = new URL(service.address() + request.url)
  const path = requestName(url)
  const bearer = /^Bearer (.+)$/i.exec(request.headers.authorization ?? '')?.[1] ?? ''
  const isControl = url.pathname.startsWith('/control/')
  const log = (status: number) => {
    if (isControl) return
    const user = bearer.split('.').length === 3 && bearer !== service.settings.publicKey
    service.requests.add({ at: new Date().toISOString(), method: request.method ?? '', path, status, user })
    service.settings.log(`${request.method} ${path} ${status || 'not answered'}`)
  }

  const outage = isControl ? undefined : service.outages.meet(path)
  if (outage?.delayMs) await sleep(outage.delayMs)
  if (outage?.answer === 'nothing') return log(0)

  const reply = await answer(request, url, bearer, outage, service).catch((error) => {
    if (error instanceof Refusal) return refusalReply(url.pathname, error, outage)
    service.settings.log(`${request.method} ${path} failed: ${error instanceof Error ? error.stack : error}`)
    return refusalReply(url.pathname, new Refusal(500, 'unexpected_failure', 'The service failed.'))
  })
  log(reply.status ?? 200)
  await send(response, reply, service, outage?.answer === 'cut')
}

const OUTAGE_REASONS: Record<number, string> = { 401: 'bad_jwt', 429: 'over_request_rate_limit' }

async function answer(
  request: IncomingMessage,
  url: URL,
  bearer: string,
  outage: Outage | undefined,
  service: Service,
): Promise<Reply> {
  if (typeof outage?.answer === 'number')
    throw new Refusal(
      outage.answer,
      OUTAGE_REASONS[outage.answer] ?? 'unexpected_failure',
      'A practice outage.',
    )
  const endpoints = await findEndpoint(url.pathname)
  if (!endpoints) throw new Refusal(404, 'unknown_endpoint', `The service has no endpoint "${url.pathname}".`)
  // Callers wake a function ahead of its use.
  if (request.method === 'OPTIONS' || request.method === 'HEAD') return { status: 204 }
  const endpoint = endpoints[request.method as Method]
  if (!endpoint)
    throw new Refusal(405, 'method_not_allowed', `"${url.pathname}" does not answer ${request.method}.`)
  const call: Call = { url, headers: request.headers, body: await readBody(request, endpoint.maxBytes) }
  admit(call, endpoint, bearer, service)
  return endpoint.answer(call, service)
}

/** A body above the cap is read to its end and thrown away, so that its sender gets to read the refusal. */
async function readBody(request: IncomingMessage, maxBytes: number): Promise<Buffer> {
  const chunks: Buffer[] = []
  let size = 0
  for await (const chunk of request) {
    size += chunk.length
    if (size <= maxBytes) chunks.push(chunk)
    else chunks.length = 0
  }
  const tooLarge = () => new Refusal(413, 'too_large', `The body is larger than ${maxBytes} bytes.`)
  if (size > maxBytes) throw tooLarge()
  const body = Buffer.concat(chunks)
  if (request.headers['content-encoding'] !== 'gzip') return body
  return promisify(gunzip)(body, { maxOutputLength: maxBytes }).catch((error) => {
    if (error.code === 'ERR_BUFFER_TOO_LARGE') throw tooLarge()
    throw new Refusal(400, 'bad_body', 'The body is not what its encoding says.')
  })
}

/** Checks the public key and the bearer, and finds whose call it is. */
function admit(call: Call, endpoint: Endpoint, bearer: string, { accounts, settings }: Service) {
  if (endpoint.access === 'open') return
  if (call.headers.apikey !== settings.publicKey) throw new Refusal(401, 'bad_api_key', 'Invalid API key')
  if (bearer !== settings.publicKey) {
    call.session = accounts.sessionOf(bearer)
    if (!call.session) throw new Refusal(401, 'bad_jwt', 'The access token is invalid or has expired')
  }
  if (endpoint.access === 'user' && !call.session) throw new Refusal(401, 'no_session', 'Sign in first')
}

/** Each family of paths words its refusals in its own fields. */
function refusalReply(path: string, { status, reason, message }: Refusal, outage?: Outage): Reply {
  const retryAfterMs = outage?.retryAfterMs
  const body = path.startsWith('/auth/v1/oauth/')
    ? { error: reason, error_description: message }
    : path.startsWith('/auth/')
      ? ({ code: status, error_code: reason, msg: message } satisfies AuthRefusal)
      : ({ success: false, error: reason, kind: reason, message, retryAfterMs } satisfies ServiceRefusal)
  const reply = json(body, status)
  if (retryAfterMs !== undefined) reply.headers!['retry-after'] = String(Math.ceil(retryAfterMs / 1000))
  return reply
}

async function send(
  response: ServerResponse,
  { status = 200, headers, body = '' }: Reply,
  service: Service,
  cut: boolean,
) {
  response.writeHead(status, { 'cache-control': 'no-store', ...headers })
  if (!cut && (typeof body === 'string' || body instanceof Uint8Array)) return response.end(body)
  // A failure can no longer change the status; the connection ends early instead.
  await pipeline(cut ? firstPart(body) : (body as AsyncIterable<string>), response).catch((error) => {
    if (!cut && error.code !== 'ERR_STREAM_PREMATURE_CLOSE')
      service.settings.log(`a reply broke off: ${error.stack}`)
  })
}

async function* firstPart(body: NonNullable<Reply['body']>) {
  if (typeof body === 'string' || body instanceof Uint8Array) yield body.slice(0, Math.ceil(body.length / 2))
  else
    for await (const piece of body) {
      yield piece
      break
    }
  await sleep(10)
  throw new Error('cut')
}
