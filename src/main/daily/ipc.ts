import type { MessageEndpoint, MessageEvent } from '../../platform/messages.ts'
import { type BackgroundOps, IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import { type HandlerOf, registerDomainOp } from '../ipc/domain-channels.ts'

export type Handle = <Op extends keyof BackgroundOps>(op: Op, handler: HandlerOf<BackgroundOps[Op]>) => void

/** Returns a function that registers ops which only the character page and the island may call. */
export function taskSurfaceOps(
  messages: MessageEndpoint,
  requireTaskSurface: (event: MessageEvent) => void,
): Handle {
  return (op, handler) =>
    registerDomainOp(messages, IPC_DOMAIN.background, op, (event, ...args) => {
      requireTaskSurface(event)
      return handler(event, ...args)
    })
}
