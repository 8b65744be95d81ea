import type { JSONRPCMessage, RequestId, Transport } from '@modelcontextprotocol/client'

/** Not a code that a server uses. */
export const REPLY_LOST = -1
/** A reply that was the last of its stream may still be on its way through the client. */
const LAST_REPLY_MS = 200

/**
 * Answers the requests whose reply can't come any more, which the client would wait for until their time is up. To be
 * called before the client connects. Returns the function that does this for all requests at once.
 */
export function answerLostRequests(transport: Transport): () => void {
  const waiting = new Set<RequestId>()

  function lose(id: RequestId): void {
    if (!waiting.delete(id)) return
    const error = { code: REPLY_LOST, message: 'The connection ended.' }
    transport.onmessage?.({ jsonrpc: '2.0', id, error })
  }

  const send = transport.send.bind(transport)
  transport.send = async (message, options) => {
    if (!('method' in message && 'id' in message)) return send(message, options)
    const { id } = message
    waiting.add(id)
    const onRequestStreamEnd = () => void setTimeout(() => lose(id), LAST_REPLY_MS).unref()
    try {
      await send(message, { ...options, onRequestStreamEnd })
    } catch (error) {
      waiting.delete(id)
      throw error
    }
  }

  // The client sets its own listener when it connects.
  let listener: Transport['onmessage']
  Object.defineProperty(transport, 'onmessage', {
    configurable: true,
    get: () => listener,
    set(next: Transport['onmessage']) {
      listener =
        next &&
        ((message: JSONRPCMessage, extra) => {
          if (!('method' in message) && message.id !== undefined) waiting.delete(message.id)
          next(message, extra)
        })
    },
  })
  return () => {
    for (const id of waiting) lose(id)
  }
}
