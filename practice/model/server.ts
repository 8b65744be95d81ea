import { once } from 'node:events'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { text as readText } from 'node:stream/consumers'
import { z } from 'zod'
import type { ModelSettings } from '../../service/settings.ts'
import { parseJson } from '../../src/shared/util/json.ts'
import type { QueuedReply } from './replies.ts'
import { askOf, kindOf, MessagesBody, type RequestKind, textsOf, userBlocks } from './request.ts'
import { DECLINED, scriptedReply } from './script/script.ts'
import { requestFault } from './strictness.ts'
import { messageOf, sendError, sendEvents, sendWhole } from './wire.ts'

const REQUESTS_KEPT = 100

export interface SeenRequest {
  kind: RequestKind
  /** Empty for a request without an ask section. */
  ask: string
  system: string
  /** The text of the user messages and tool results. */
  text: string
  key: string
  body: MessagesBody
  /** Whether the caller closed the connection before the reply ended. */
  abandoned: boolean
}

export type ScriptedModel = Awaited<ReturnType<typeof startScriptedModel>>

/** Returns undefined for a request that the queue is to answer. */
export type ReplyTo = (request: SeenRequest) => Promise<QueuedReply | undefined>

/**
 * Starts a server that speaks "/v1/messages" and answers from a queue, or else from the script. `replyTo` is asked
 * before the queue.
 */
export async function startScriptedModel(replyTo?: ReplyTo) {
  let queue: QueuedReply[] = []
  let seen: SeenRequest[] = []
  let hasQueuedPlans = false

  function takeQueued(kind: RequestKind): QueuedReply {
    const index = queue.findIndex((reply) => (reply.kind ?? 'plan') === kind)
    if (index >= 0) return queue.splice(index, 1)[0]!
    // A test that queues plans wants them to run, so the calls that race the planner must not win.
    return hasQueuedPlans && kind in DECLINED ? { json: DECLINED[kind] } : {}
  }

  async function serve(request: IncomingMessage, response: ServerResponse) {
    const raw = await readText(request)
    if (request.method !== 'POST' || request.url?.split('?')[0] !== '/v1/messages')
      return sendError(response, 404, 'Not found')
    const { data: body, error } = MessagesBody.safeParse(parseJson(raw))
    if (!body) return sendError(response, 400, z.prettifyError(error))
    const entry: SeenRequest = {
      kind: kindOf(body),
      ask: askOf(body),
      system: textsOf(body.system).join('\n'),
      text: textsOf(userBlocks(body)).join('\n'),
      key: request.headers.authorization?.replace(/^Bearer /, '') ?? '',
      body,
      abandoned: false,
    }
    seen = [...seen.slice(1 - REQUESTS_KEPT), entry]
    response.once('close', () => {
      entry.abandoned = !response.writableFinished
    })
    const fault = requestFault(body)
    if (fault) return sendError(response, 400, fault)

    const queued = (await replyTo?.(entry)) ?? takeQueued(entry.kind)
    if (queued.status)
      return sendError(response, queued.status, queued.text ?? 'A queued fault', queued.retryAfterSeconds)
    const isExact = [queued.json, queued.text, queued.calls].some((part) => part !== undefined)
    const message = messageOf(isExact ? queued : scriptedReply(entry.kind, body), body, raw.length)
    await (body.stream ? sendEvents : sendWhole)(response, message, queued)
  }

  // Long, because a request fails when the server closes its idle connection just then.
  const server = createServer({ keepAliveTimeout: 600_000 }, (request, response) => {
    serve(request, response).catch((error) => {
      if (response.headersSent) response.destroy()
      else sendError(response, 500, `The script failed: ${error.stack}`)
    })
  })
  await once(server.listen(0, '127.0.0.1'), 'listening')
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`

  return {
    /** The settings with which a service reaches this server. */
    settings: { url, key: 'practice-script-key', toolset: true } as ModelSettings,

    /** Each reply is used once, by the next request of its kind. */
    queue(...replies: QueuedReply[]) {
      queue.push(...replies)
      hasQueuedPlans ||= replies.some(({ kind = 'plan' }) => kind === 'plan')
    },

    /** The latest requests, oldest first. */
    requests: (kind?: RequestKind) => seen.filter((request) => kind === undefined || request.kind === kind),

    /** Forgets the queue and the requests. */
    reset() {
      queue = []
      seen = []
      hasQueuedPlans = false
    },

    async close() {
      const closed = once(server, 'close')
      server.close()
      server.closeAllConnections()
      await closed
    },
  }
}
