import type { MessageEndpoint } from '../../platform/messages.ts'
import { type BackgroundOps, IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import { registerDomainOp } from '../ipc/domain-channels.ts'
import type { OpHandler } from '../ipc/op-rule.ts'
import { TASK_PAGES } from '../ipc/own-pages.ts'

export type Handle = <Op extends keyof BackgroundOps>(
  op: Op,
  handler: OpHandler<BackgroundOps[Op], undefined>,
) => void

/** Returns a function that registers ops of the pages that start and steer work. */
export function taskPageOps(messages: MessageEndpoint): Handle {
  return (op, handler) =>
    registerDomainOp(messages, IPC_DOMAIN.background, op, { callers: TASK_PAGES }, handler)
}
