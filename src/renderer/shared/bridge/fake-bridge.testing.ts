import type { PageEndpoint } from '../../../platform/page-endpoint.ts'
import { createBridgeObjects } from '../../../preload/bridge.ts'
import { createIpcClient } from '../../../preload/client.ts'
import type {
  ArgumentsOf,
  DomainChannel,
  DomainEnvelope,
  DomainEvents,
  DomainOps,
  EventName,
  OpName,
  ResultOf,
} from '../../../shared/ipc/ipc.ts'

type Handler = (...args: never) => unknown
type Listener = (...args: unknown[]) => void

/**
 * Puts the real bridge objects on `window`, connected to a main process that the test plays. A call that the test
 * gave no answer for stays pending.
 */
export function installFakeBridge(systemName: PageEndpoint['systemName'] = 'darwin') {
  const handlers = new Map<string, Handler>()
  const listeners = new Map<string, Listener>()
  const received: { key: string; args: unknown[] }[] = []

  async function receive(channel: string, ...sent: unknown[]): Promise<unknown> {
    const envelope = channel.startsWith('jarn:domain:') ? (sent[0] as DomainEnvelope) : undefined
    const key = envelope ? `${channel} ${envelope.op}` : channel
    const args = envelope?.args ?? sent
    received.push({ key, args })
    const handler = handlers.get(key)
    return handler ? handler(...(args as never)) : new Promise(() => {})
  }

  const page: PageEndpoint = {
    bootArguments: [],
    systemName,
    invoke: receive,
    send: (channel, ...args) => void receive(channel, ...args),
    on(channel, listener) {
      listeners.set(channel, listener)
      return () => listeners.delete(channel)
    },
    expose() {},
    fixZoom() {},
  }
  Object.assign(window, createBridgeObjects(createIpcClient(page), page, false))

  return {
    /** Sets the main process's answer to an op. */
    answer<Channel extends DomainChannel, Op extends OpName<Channel>>(
      channel: Channel,
      op: Op,
      handler: NoInfer<
        (
          ...args: ArgumentsOf<DomainOps<Channel>[Op]>
        ) => ResultOf<DomainOps<Channel>[Op]> | Promise<ResultOf<DomainOps<Channel>[Op]>>
      >,
    ): void {
      handlers.set(`${channel} ${op}`, handler)
    },
    /** Returns the arguments of every call or message of the op so far. */
    calls: <Channel extends DomainChannel, Op extends OpName<Channel>>(channel: Channel, op: Op) =>
      received
        .filter(({ key }) => key === `${channel} ${op}`)
        .map(({ args }) => args as ArgumentsOf<DomainOps<Channel>[Op]>),
    emit<Channel extends DomainChannel, Ev extends EventName<Channel>>(
      channel: Channel,
      ev: Ev,
      ...args: ArgumentsOf<DomainEvents<Channel>[Ev]>
    ): void {
      listeners.get(channel)?.({ ev, args })
    },
  }
}
