import type { MessageEndpoint, MessageEvent, MessageHandler } from '../../platform/messages.ts'

export interface KeptHandlers {
  /** Runs the channel's handler in this process, without a page behind it. */
  call(channel: string, arg?: unknown): Promise<unknown>
}

/** Keeps every handler that is registered from now on, so that it can also be called from this process. */
export function keepInvokeHandlers(endpoint: MessageEndpoint): KeptHandlers {
  const kept = new Map<string, MessageHandler>()
  const handle = endpoint.handle
  endpoint.handle = (channel, handler) => {
    kept.set(channel, handler)
    handle(channel, handler)
  }
  return {
    async call(channel, arg) {
      const handler = kept.get(channel)
      if (!handler) throw new Error(`no handler kept for ${channel}`)
      // Handlers that check the sender find none and refuse.
      return handler(null as unknown as MessageEvent, arg)
    },
  }
}
