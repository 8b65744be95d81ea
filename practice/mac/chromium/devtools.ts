import type { Readable, Writable } from 'node:stream'
import { readMessages } from '../../../src/platform/chromium/read-messages.ts'

type Fields = Record<string, unknown>

export interface DevTools {
  /** Calls a method of the browser, or of one page or frame when its session is named. */
  // biome-ignore lint/suspicious/noExplicitAny: the browser's own protocol; each caller knows the answer's shape.
  send(method: string, params?: Fields, session?: string): Promise<any>
  /** Calls without waiting. Failures are ignored, since they mean that the page or Chromium has closed. */
  tell(method: string, params?: Fields, session?: string): void
  // biome-ignore lint/suspicious/noExplicitAny: as above.
  on(event: string, listener: (params: any, session: string | undefined) => unknown): () => void
}

/** Chromium's DevTools protocol over the two pipes of "--remote-debugging-pipe"; messages end with a zero byte. */
export function connectDevTools(to: Writable, from: Readable): DevTools {
  const waiting = new Map<
    number,
    { resolve(value: unknown): void; reject(error: Error): void; method: string }
  >()
  const listeners = new Map<string, Set<(params: unknown, session: string | undefined) => void>>()
  let nextId = 1
  let ended = false

  function take(text: string) {
    const message = JSON.parse(text)
    if (message.id === undefined) {
      for (const listener of listeners.get(message.method) ?? []) listener(message.params, message.sessionId)
      return
    }
    const call = waiting.get(message.id)
    waiting.delete(message.id)
    if (message.error) call?.reject(new Error(`${call.method}: ${message.error.message}`))
    else call?.resolve(message.result)
  }

  readMessages(from, '\0', take)
  to.on('error', () => {})
  from.on('close', () => {
    ended = true
    for (const call of waiting.values()) call.reject(new Error(`${call.method}: Chromium has ended`))
    waiting.clear()
  })

  function send(method: string, params: Fields = {}, session?: string) {
    if (ended) return Promise.reject(new Error(`${method}: Chromium has ended`))
    const id = nextId++
    return new Promise((resolve, reject) => {
      waiting.set(id, { resolve, reject, method })
      to.write(`${JSON.stringify({ id, method, params, sessionId: session })}\0`)
    })
  }

  return {
    send,
    tell: (method, params, session) => void send(method, params, session).catch(() => {}),
    on(event, listener) {
      const those = listeners.get(event) ?? new Set()
      listeners.set(event, those.add(listener))
      return () => those.delete(listener)
    },
  }
}
