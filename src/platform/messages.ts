import type { Page } from './pages.ts'

export interface MessageEvent {
  readonly sender: Page
}

export type MessageHandler = (event: MessageEvent, ...args: unknown[]) => unknown
export type MessageListener = (event: MessageEvent, ...args: unknown[]) => void

/**
 * The main process's end of the channels to the pages. Arguments and results are plain data and keep
 * `undefined`. The operations are properties, since tracing wraps `handle` for all who register after it.
 */
export interface MessageEndpoint {
  /** Answers a page's calls on the channel; a channel has one handler. A handler's failure fails the call. */
  handle: (channel: string, handler: MessageHandler) => void
  removeHandler: (channel: string) => void
  /** Hears a page's one-way messages on the channel. */
  on: (channel: string, listener: MessageListener) => void
}
