import type { MessageEvent } from '../../platform/messages.ts'
import type { PlainChannels, ResultOf } from '../../shared/ipc/ipc.ts'
import { asObject, type JsonObject } from '../../shared/util/json.ts'
import { functionAddress } from '../config/function-address.ts'
import { type AuthedRequest, type EdgeClientDeps, fetchAuthed } from './call-frame.ts'
import { limitCall } from './call-limit.ts'

type Answer<Channel extends keyof PlainChannels> = ResultOf<PlainChannels[Channel]>

/** Answers a plain channel for the pages that may use the backend. Handlers must validate their arguments. */
export type HandleChannel = <Channel extends keyof PlainChannels>(
  channel: Channel,
  handler: (event: MessageEvent, ...args: unknown[]) => Answer<Channel> | Promise<Answer<Channel>>,
) => void

export type PageProxy = ReturnType<typeof createPageProxy>

/** Forwards pages' calls to the backend's functions and adds the user's token, which pages never have. */
export function createPageProxy(handle: HandleChannel, deps: EdgeClientDeps) {
  const addressOf = (path: string) => functionAddress(deps.supabaseUrl, path)

  function send(path: string, timeoutMs: number, request: Partial<AuthedRequest>): Promise<Response> {
    const { signal } = limitCall(timeoutMs, request.signal)
    return fetchAuthed(deps, addressOf(path), { ...request, signal })
  }

  return {
    addressOf,
    send,
    sendJson(path: string, timeoutMs: number, body: object, request: Partial<AuthedRequest> = {}) {
      const headers = { 'Content-Type': 'application/json', ...request.headers }
      return send(path, timeoutMs, { ...request, headers, body: JSON.stringify(body) })
    },
    /** The call never rejects: the page gets `noAnswer` when the backend is missing or unreachable. */
    serve<Channel extends keyof PlainChannels>(
      channel: Channel,
      noAnswer: Answer<Channel>,
      answer: (request: JsonObject) => Promise<Answer<Channel>>,
    ): void {
      handle(channel, async (_event, request) => {
        if (!deps.supabaseUrl) return noAnswer
        try {
          return await answer(asObject(request) ?? {})
        } catch {
          return noAnswer
        }
      })
    },
  }
}
