/*
 * Routes the pages' messages by channel. `call` goes to the channel's one handler and passes its
 * result back, while `tell` goes to each listener and returns nothing; both kinds of receiver
 * register through `endpoint`.
 */
import type { MessageEndpoint, MessageHandler, MessageListener } from '../messages.ts'
import type { Page } from '../pages.ts'

export interface MessageHub {
  readonly endpoint: MessageEndpoint
  call(sender: Page, channel: string, args: unknown[]): Promise<unknown>
  tell(sender: Page, channel: string, args: unknown[]): void
}

/** The bridge runs in a window's top document only, so every message comes from a main frame. */
export function createMessages(): MessageHub {
  const handlers = new Map<string, MessageHandler>()
  const listeners = new Map<string, MessageListener[]>()
  return {
    endpoint: {
      handle(channel, handler) {
        if (handlers.has(channel)) throw new Error(`the channel ${channel} has a handler already`)
        handlers.set(channel, handler)
      },
      removeHandler: (channel) => void handlers.delete(channel),
      on: (channel, listener) => void listeners.set(channel, [...(listeners.get(channel) ?? []), listener]),
    },
    // Async, so a missing handler or one that throws becomes a rejection for the caller.
    async call(sender, channel, args) {
      const handler = handlers.get(channel)
      if (!handler) throw new Error(`nobody answers on the channel ${channel}`)
      return handler({ sender, isMainFrame: true }, ...args)
    },
    // Without listeners the message is dropped silently. One that throws keeps the later ones from
    // running.
    tell(sender, channel, args) {
      for (const listener of listeners.get(channel) ?? []) listener({ sender, isMainFrame: true }, ...args)
    },
  }
}
