/*
 * Carries messages in two ways: a channel that is invoked has at most one handler, whose answer
 * goes back, while one that is sent to can have several listeners and returns nothing. Both tables
 * are filled through "module", the part that the application gets.
 */
import { EventEmitter } from 'node:events'

export type IpcMain = ReturnType<typeof createIpcMain>

/** The main process's end of the messages from the pages. */
export function createIpcMain() {
  const handlers = new Map<string, (event: object, ...args: unknown[]) => unknown>()
  const listeners = new EventEmitter()
  return {
    async invoke(channel: string, event: object, args: unknown[]): Promise<unknown> {
      const handler = handlers.get(channel)
      if (!handler) throw new Error(`No handler registered for '${channel}'`)
      // Cloning rejects an answer that can't cross between processes, such as a function.
      return structuredClone(await handler(event, ...args))
    },
    send: (channel: string, event: object, args: unknown[]) => void listeners.emit(channel, event, ...args),
    module: {
      handle(channel: string, handler: () => unknown) {
        if (handlers.has(channel)) throw new Error(`Attempted to register a second handler for '${channel}'`)
        handlers.set(channel, handler)
      },
      removeHandler: (channel: string) => void handlers.delete(channel),
      on: (channel: string, listener: () => void) => void listeners.on(channel, listener),
    },
  }
}
