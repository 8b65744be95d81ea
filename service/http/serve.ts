import type { IncomingMessage, ServerResponse } from 'node:http'
import { pipeline } from 'node:stream/promises'
import { promisify } from 'node:util'
import { gunzip } from 'node:zlib'
import type { Session } from '../accounts/accounts.ts'
import type { Endpoint, EndpointTable, Method, Reply, Service } from './endpoint.ts'
import { Refusal } from './refusal.ts'
import { refusalReply } from './refusal-reply.ts'

export const LOOPBACK_HOST = /^(?:127\.0\.0\.1|localhost)(?::\d+)?$/i

/** A request before its body is read. */
export interface RequestHead {
  method: string
  /** The path without its query, which may hold secrets, except for "?grant_type=…". */
  path: string
  bearer: string
  signal: AbortSignal
}

/** Runs around every request. It may answer in place of the endpoint or change the endpoint's reply. */
export type Middleware = (request: RequestHead, answer: () => Promise<Reply>) => Promise<Reply>

export function createRequestHandler<Context extends Service>(
  service: Context,
  endpoints: EndpointTable<Context>,
  middleware: Middleware = (_request, answer) => answer(),
) {
  const { log } = service.settings
  const prefixes = Object.keys(endpoints).filter((path) => path.endsWith('/*'))

  async function callEndpoint(
    request: IncomingMessage,
    url: URL,
    { method, bearer, signal }: RequestHead,
  ): Promise<Reply> {
    // A web page could point its own name at this machine, sign up and spend the model key.
    if (!LOOPBACK_HOST.test(request.headers.host ?? ''))
      throw new Refusal(403, 'foreign_host', 'The service answers only at its loopback address.')
    const { pathname } = url
    const load =
      endpoints[pathname] ?? endpoints[prefixes.find((key) => pathname.startsWith(key.slice(0, -1))) ?? '']
    if (!load) throw new Refusal(404, 'unknown_endpoint', `The service has no endpoint "${pathname}".`)
    const methods = await load()
    // Callers send these to load a function before they need it.
    if (method === 'OPTIONS' || (method === 'HEAD' && !methods.HEAD)) return { status: 204 }
    const endpoint = methods[method as Method]
    if (!endpoint) throw new Refusal(405, 'method_not_allowed', `"${pathname}" does not answer ${method}.`)
    // A caller without a valid key or session must not make the service hold a body in memory.
    const session = admit(request, endpoint.access, bearer, service)
    const body = await readBody(request, endpoint.maxBytes)
    return endpoint.answer({ url, headers: request.headers, signal, session, body }, service)
  }

  async function serve(request: IncomingMessage, response: ServerResponse) {
    const url = new URL(service.address() + request.url)
    const grant = url.searchParams.get('grant_type')
    const connection = new AbortController()
    response.once('close', () => response.writableFinished || connection.abort())
    const head: RequestHead = {
      method: request.method ?? '',
      path: url.pathname + (grant ? `?grant_type=${grant}` : ''),
      bearer: /^Bearer (.+)$/i.exec(request.headers.authorization ?? '')?.[1] ?? '',
      signal: connection.signal,
    }
    const reply = await middleware(head, async () => {
      const answered = await callEndpoint(request, url, head).catch((error) => {
        if (error instanceof Refusal) return refusalReply(head.path, error)
        log(`${head.method} ${head.path} failed: ${error instanceof Error ? error.stack : error}`)
        return refusalReply(head.path, new Refusal(500, 'unexpected_failure', 'The service failed.'))
      })
      if (!head.path.startsWith('/control/')) log(`${head.method} ${head.path} ${answered.status ?? 200}`)
      return answered
    })
    await send(response, reply)
  }

  return (request: IncomingMessage, response: ServerResponse): void => {
    serve(request, response).catch((error) => {
      if (error.code !== 'ERR_STREAM_PREMATURE_CLOSE') log(`a request failed: ${error.stack}`)
      response.destroy()
    })
  }
}

/** A body above the cap is read to its end and discarded, so that its sender can read the refusal. */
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

/** Checks the public key and the bearer token. Returns the session of a signed-in caller. */
function admit(
  { headers }: IncomingMessage,
  access: Endpoint['access'],
  bearer: string,
  { accounts, settings }: Service,
): Session | undefined {
  if (access === 'open') return undefined
  if (headers.apikey !== settings.publicKey) throw new Refusal(401, 'bad_api_key', 'Invalid API key')
  const session = bearer === settings.publicKey ? undefined : accounts.sessionOf(bearer)
  if (!session && bearer !== settings.publicKey)
    throw new Refusal(401, 'bad_jwt', 'The access token is invalid or has expired')
  if (access === 'user' && !session) throw new Refusal(401, 'no_session', 'Sign in first')
  return session
}

async function send(response: ServerResponse, { status = 200, headers, body = '' }: Reply): Promise<void> {
  response.writeHead(status, { 'cache-control': 'no-store', ...headers })
  if (typeof body === 'string' || body instanceof Uint8Array) response.end(body)
  else await pipeline(body, response)
}
