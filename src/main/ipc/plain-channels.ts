import type { MessageEndpoint, MessageHandler } from '../../platform/messages.ts'
import type { PlainChannels } from '../../shared/ipc/ipc.ts'
import type { HandlerOf } from './domain-channels.ts'
import { type AnyRule, forCallers, type OpHandler, type OpRule, type SchemasOf } from './op-rule.ts'

/** Answers the `invoke` of a plain channel by the pages that the rule names. */
export function handlePlainChannel<
  Channel extends keyof PlainChannels,
  Schemas extends SchemasOf<PlainChannels[Channel]> | undefined = undefined,
>(
  endpoint: Pick<MessageEndpoint, 'handle'>,
  channel: Channel,
  rule: OpRule<PlainChannels[Channel], Schemas>,
  handler: NoInfer<OpHandler<PlainChannels[Channel], Schemas>>,
): void
/** @deprecated Name the callers. */
export function handlePlainChannel<Channel extends keyof PlainChannels>(
  endpoint: Pick<MessageEndpoint, 'handle'>,
  channel: Channel,
  handler: NoInfer<HandlerOf<PlainChannels[Channel]>>,
): void
export function handlePlainChannel(
  endpoint: Pick<MessageEndpoint, 'handle'>,
  channel: string,
  ...[rule, handler]: [AnyRule, MessageHandler] | [MessageHandler]
): void {
  endpoint.handle(channel, typeof rule === 'function' ? rule : forCallers(channel, rule, handler!))
}
