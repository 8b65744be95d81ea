import type { MessageEndpoint, MessageHandler } from '../../platform/messages.ts'
import type { PlainChannels } from '../../shared/ipc/ipc.ts'
import { forCallers, type OpHandler, type OpRule, type SchemasOf } from './op-rule.ts'

/** Answers the `invoke` of a plain channel by the pages that the rule names. */
export function handlePlainChannel<
  Channel extends keyof PlainChannels,
  Schemas extends SchemasOf<PlainChannels[Channel]> | undefined = undefined,
>(
  endpoint: Pick<MessageEndpoint, 'handle'>,
  channel: Channel,
  rule: OpRule<PlainChannels[Channel], Schemas>,
  handler: NoInfer<OpHandler<PlainChannels[Channel], Schemas>>,
): void {
  endpoint.handle(channel, forCallers(channel, rule, handler as MessageHandler))
}
