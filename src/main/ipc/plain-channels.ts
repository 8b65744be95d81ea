import type { MessageEndpoint } from '../../platform/messages.ts'
import type { PlainChannels } from '../../shared/ipc/ipc.ts'
import type { HandlerOf } from './domain-channels.ts'

/** Answers a page's `invoke` of a plain channel. */
export function handlePlainChannel<Channel extends keyof PlainChannels>(
  endpoint: Pick<MessageEndpoint, 'handle'>,
  channel: Channel,
  handler: NoInfer<HandlerOf<PlainChannels[Channel]>>,
): void {
  endpoint.handle(channel, handler)
}
