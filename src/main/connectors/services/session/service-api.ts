/*
 * Sends requests with the connection's token and sorts out what a failure means. `object` builds
 * on `json`, `json` on `send`, and `send` makes one attempt or, after a refused token, two. A
 * request with a `body` is a write, and its failures are treated differently: when it may have
 * reached the service, the error is an `UnclearWrite`, so that nobody repeats a change that was
 * perhaps made.
 */
import { asObject, type JsonObject, parseJson } from '../../../../shared/util/json.ts'
import { discard } from '../../../backend/call-frame.ts'
import { ReplyTooLarge, textPieces } from '../../../backend/reply-text.ts'
import { ReauthRequired } from '../../contract/errors.ts'
import type { TokenSource } from '../../contract/token-store.ts'
import { ServiceError, ToolFailure, UnclearWrite, wasNeverSent } from './failures.ts'

const MAX_REPLY_BYTES = 5_000_000
const REQUEST_TIMEOUT = 408

export interface ServiceApiDeps {
  /** The service's name, for the messages. */
  service: string
  tokens: TokenSource
  fetch: typeof fetch
  /** For each attempt. */
  timeoutMs: number
  accept?: string
}

export interface ServiceRequest {
  signal: AbortSignal | undefined
  /** Makes it a POST, which changes something. */
  body?: object
  headers?: Record<string, string>
  /** Returns a redirect in place of refusing it. */
  returnsRedirect?: boolean
}

/**
 * Throws once the reply is larger than `maxBytes`, so a huge answer isn't gathered in memory.
 */
export async function readText(response: Response, maxBytes = MAX_REPLY_BYTES): Promise<string> {
  let text = ''
  for await (const piece of textPieces(response, maxBytes)) text += piece
  return text
}

/** Sends requests to one service's REST interface with the connection's token. */
export class ServiceApi {
  readonly #deps: ServiceApiDeps

  constructor(deps: ServiceApiDeps) {
    this.#deps = deps
  }

  /** Returns the response whatever its status, but for a token that is refused twice. */
  async send(address: string, request: ServiceRequest): Promise<Response> {
    const { tokens } = this.#deps
    // Kept for the retry, since `onUnauthorized` is told which token was refused.
    const token = await tokens.current()
    let response = await this.#attempt(address, token, request)
    // A 401 means the request was turned away, so a write may be sent again too.
    if (response.status === 401) {
      discard(response)
      response = await this.#attempt(address, await tokens.onUnauthorized(token), request)
    }
    if (response.status !== 401) return response
    discard(response)
    throw new ReauthRequired()
  }

  /** Returns the reply's JSON. Throws `ServiceError` for a failed status, and `UnclearWrite`. */
  async json(address: string, request: ServiceRequest): Promise<unknown> {
    const response = await this.send(address, request)
    const { ok, status } = response
    const isWrite = request.body !== undefined
    if (!ok) {
      // The service may have made the change before it failed. A write answered with 503 is
      // unclear, while one answered with 400 was refused and gives a `ServiceError`.
      if (isWrite && (status >= 500 || status === REQUEST_TIMEOUT)) {
        discard(response)
        throw this.#unclear(request)
      }
      // A body that can't be read mustn't hide the status, so it counts as empty.
      const text = await readText(response).catch(() => '')
      throw new ServiceError(status, asObject(parseJson(text)) ?? {})
    }
    try {
      const reply = parseJson(await readText(response))
      if (reply !== undefined) return reply
    } catch (error) {
      // For a read, a timeout or a lost connection is passed on as it is. A write goes on to
      // `#unreadable`, as its success was already reported but can't be shown.
      if (!isWrite && !(error instanceof ReplyTooLarge)) throw error
    }
    throw this.#unreadable(request)
  }

  /** Like `json`, for a reply that is an object. */
  async object(address: string, request: ServiceRequest): Promise<JsonObject> {
    const reply = asObject(await this.json(address, request))
    if (reply) return reply
    throw this.#unreadable(request)
  }

  #unreadable(request: ServiceRequest): ToolFailure {
    return request.body
      ? this.#unclear(request)
      : new ToolFailure(`${this.#deps.service} sent an answer Jarn could not read.`)
  }

  /**
   * An aborted signal means the caller stopped the call; otherwise the message speaks of a
   * timeout.
   */
  #unclear({ signal }: ServiceRequest): UnclearWrite {
    return new UnclearWrite(this.#deps.service, signal?.aborted === true)
  }

  async #attempt(address: string, token: string, request: ServiceRequest): Promise<Response> {
    const { fetch: send, timeoutMs, accept = 'application/json' } = this.#deps
    const { signal, body, headers, returnsRedirect } = request
    // Stands before the try, so a call stopped before sending isn't reported as an unclear write.
    signal?.throwIfAborted()
    // A new timer for each attempt, so a call with a retry can take about twice `timeoutMs`.
    const timeout = AbortSignal.timeout(timeoutMs)
    try {
      return await send(address, {
        headers: {
          Authorization: `Bearer ${token}`,
          Accept: accept,
          ...(body && { 'Content-Type': 'application/json' }),
          ...headers,
        },
        ...(body && { method: 'POST', body: JSON.stringify(body) }),
        redirect: returnsRedirect ? 'manual' : 'error',
        signal: signal ? AbortSignal.any([signal, timeout]) : timeout,
      })
    } catch (error) {
      // Only a write that surely never left keeps its own error. Reads always do.
      throw body && !wasNeverSent(error) ? this.#unclear(request) : error
    }
  }
}
