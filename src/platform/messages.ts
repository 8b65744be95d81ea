import type { Page } from './pages.ts'

export interface MessageEvent {
  readonly sender: Page
  /** False when a frame inside the page sent the message. */
  readonly isMainFrame: boolean
}

export type MessageHandler = (event: MessageEvent, ...args: unknown[]) => unknown
export type MessageListener = (event: MessageEvent, ...args: unknown[]) => void

/**
 * The main process's end of the channels to the pages. Arguments and results are plain data and keep
 * `undefined`. The operations are properties, because tracing replaces `handle` with a wrapper.
 */
export interface MessageEndpoint {
  /** Registers the channel's one handler for calls. If the handler throws, the call rejects. */
  handle: (channel: string, handler: MessageHandler) => void
  removeHandler: (channel: string) => void
  /** Registers a listener for a page's one-way messages on the channel. */
  on: (channel: string, listener: MessageListener) => void
}
