/*
 * Opens local HTTP receivers for browser redirects and gives each sign-in its own waiter on one of
 * them. Open receivers are kept in a shared set, so sign-ins that overlap on one port use the same
 * server. A caller names its state with `expect`, waits for the query, and closes the callback,
 * after which an idle receiver lingers before it ends.
 */
import { createSerialQueue } from '../../../../shared/util/serial-queue.ts'
import { unrefTimer } from '../../../../shared/util/unref-timer.ts'
import { ConnectorAuthError } from '../../contract/errors.ts'
import type { LoopbackCallback, OpenCallback } from '../../contract/sign-in.ts'
import { Receiver, type Waiter } from './receiver.ts'

/** Users register this port with their own clients, so it can't change. */
const SIGN_IN_PORT = 47824
const LINGER_MS = 30_000

/** Creates the function that waits for the browser at the end of a sign-in. */
export function createLoopbackCallbacks({
  lingerMs = LINGER_MS,
  usualPort = SIGN_IN_PORT,
} = {}): OpenCallback {
  const receivers = new Set<Receiver>()
  const inTurn = createSerialQueue()

  function end(receiver: Receiver): Promise<unknown> {
    receivers.delete(receiver)
    return receiver.end()
  }

  async function bind(port: number, anyPort: boolean): Promise<Receiver> {
    // With `anyPort`, a port that can't be opened is replaced by a free one that the system picks.
    // Without it, the caller gets `port_busy`.
    const receiver = await Receiver.listen(port).catch(() => {
      if (anyPort) return Receiver.listen(0)
      throw new ConnectorAuthError(
        `Another app is using port ${port} of this computer, where the sign-in has to come back. Close it and try again.`,
        'port_busy',
      )
    })
    receivers.add(receiver)
    return receiver
  }

  function join(receiver: Receiver): LoopbackCallback {
    const waiter: Waiter = {}
    let timer: NodeJS.Timeout | undefined
    receiver.waiting.add(waiter)

    function close(): void {
      clearTimeout(timer)
      delete waiter.deliver
      // A second `close` changes nothing, because `remove` returns early for a waiter that has
      // already left the set.
      receiver.remove(waiter, { lingerMs, onIdle: () => void end(receiver) })
    }
    return {
      redirectUri: `http://127.0.0.1:${receiver.port}/callback`,
      expect(state) {
        waiter.state = state
      },
      wait: (timeoutMs) =>
        new Promise((resolve, reject) => {
          // The redirect can arrive before `wait` is called, and the receiver has then kept its
          // query here.
          if (waiter.received) return resolve(waiter.received)
          waiter.deliver = (query) => {
            clearTimeout(timer)
            resolve(query)
          }
          timer = setTimeout(() => {
            close()
            reject(new ConnectorAuthError('Sign-in timed out.', 'timeout'))
          }, timeoutMs)
          unrefTimer(timer)
        }),
      close,
    }
  }

  // One at a time, so that two sign-ins that start together share the port.
  return ({ preferredPort: port = usualPort, anyPort = false } = {}) =>
    inTurn(async () => {
      // A lingering receiver still holds its port, so it has to be closed completely before `bind`
      // can listen there again.
      await Promise.all([...receivers].filter(({ waiting }) => waiting.size === 0).map(end))
      const open = port === 0 ? undefined : [...receivers].find((receiver) => receiver.port === port)
      return join(open ?? (await bind(port, anyPort)))
    })
}
