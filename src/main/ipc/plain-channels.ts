import type { MessageEndpoint } from '../../platform/messages.ts'
import type { Page } from '../../platform/pages.ts'
import type { ArgumentsOf, PlainChannels, PlainEvents } from '../../shared/ipc/ipc.ts'
import type { HandlerOf } from './domain-channels.ts'

/** Answers a page's `invoke` of a plain channel. */
export function handlePlainChannel<Channel extends keyof PlainChannels>(
  endpoint: Pick<MessageEndpoint, 'handle'>,
  channel: Channel,
  handler: NoInfer<HandlerOf<PlainChannels[Channel]>>,
): void {
  endpoint.handle(channel, handler)
}

/** Sends an event on a plain channel to one page, unless the page is gone. */
export function emitPlainEvent<Channel extends keyof PlainEvents>(
  page: Pick<Page, 'isDestroyed' | 'send'> | null | undefined,
  channel: Channel,
  ...args: ArgumentsOf<PlainEvents[Channel]>
): void {
  if (page && !page.isDestroyed()) page.send(channel, ...args)
}
