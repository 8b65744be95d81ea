import type { Socket } from 'node:net'
import type { Network } from '../../platform/network.ts'
import { settledWithin } from '../../shared/util/settled-within.ts'
import { untilAborted } from '../../shared/util/until-aborted.ts'
import { checkDestination, type DestinationOptions, PRIVATE_DESTINATION } from './destination.ts'
import { QUICK_USER_AGENT } from './quick/hosts.ts'

export class BlockedDestinationError extends Error {
  readonly code = 'private_destination'

  constructor(problem = PRIVATE_DESTINATION) {
    super(problem)
  }
}

const NEXT_ADDRESS_MS = 250

type GuardedNetwork = Pick<Network, 'lookup' | 'connect'>

async function connectToAny(
  network: GuardedNetwork,
  addresses: readonly string[],
  port: number,
): Promise<Socket> {
  const attempts: Promise<Socket>[] = []
  let connected = false
  for (const address of addresses) {
    if (connected) break
    const attempt = network.connect(address, port)
    attempts.push(attempt)
    const connecting = attempt.then(() => {
      connected = true
    })
    // Where IPv6 is broken, its addresses never answer.
    await settledWithin(connecting, NEXT_ADDRESS_MS, undefined)
  }
  const socket = await Promise.any(attempts)
  for (const attempt of attempts) attempt.then((other) => other !== socket && other.destroy()).catch(() => {})
  return socket
}

/** Sends requests to the given addresses only. The certificate is still checked against the host name. */
function pinnedAgent(
  { Agent, buildConnector }: typeof import('undici'),
  network: GuardedNetwork,
  addresses: readonly string[],
) {
  const startTls = buildConnector({})
  return new Agent({
    connect(options, done) {
      const isSecure = options.protocol === 'https:'
      connectToAny(network, addresses, Number(options.port) || (isSecure ? 443 : 80))
        .then((socket) =>
          isSecure ? startTls({ ...options, httpSocket: socket }, done) : done(null, socket),
        )
        .catch((error) => done(error, null))
    },
  })
}

/**
 * A `fetch` for addresses that come from outside. It refuses the user's own network, connects only to the
 * addresses that it checked, and never follows a redirect by itself.
 */
export function guardedFetch(
  network: GuardedNetwork,
  { onBlocked, ...options }: Omit<DestinationOptions, 'lookup'> & { onBlocked?(problem: string): void } = {},
): typeof fetch {
  return async (input, init) => {
    const address = input instanceof Request ? input.url : String(input)
    const signal = init?.signal ?? (input instanceof Request ? input.signal : undefined)
    const check = checkDestination(address, { ...options, lookup: network.lookup })
    const checked = await (signal ? untilAborted(check, signal) : check)
    if (checked.problem !== undefined) {
      onBlocked?.(checked.problem)
      throw new BlockedDestinationError(checked.problem)
    }
    const request = new Request(input, init)
    // Some sites, such as Wikipedia, refuse the library's own name.
    if (!request.headers.has('user-agent')) request.headers.set('user-agent', QUICK_USER_AGENT)
    // Loaded on first use, because it would delay the start of the application.
    const undici = await import('undici')
    const dispatcher = pinnedAgent(undici, network, checked.addresses)
    try {
      const response = await undici.fetch(address, {
        method: request.method,
        headers: [...request.headers],
        body: request.body && (await request.arrayBuffer()),
        redirect: request.redirect === 'manual' ? 'manual' : 'error',
        signal,
        dispatcher,
      })
      return response as unknown as Response
    } finally {
      // The agent closes its connection once the response's body has ended.
      dispatcher.close().catch(() => {})
    }
  }
}
