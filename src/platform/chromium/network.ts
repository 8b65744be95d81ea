import { networkInterfaces } from 'node:os'
import { connectTo } from '../connect.ts'
import type { Network } from '../network.ts'
import type { Mac } from './mac.ts'

type Change = Parameters<Network['changeRequestHeaders']>[1]

export function createNetwork(mac: Mac): Network {
  const changes: { prefix: string; change: Change }[] = []
  mac.answer({
    requestHeaders: ({ address, headers }) =>
      changes
        .filter(({ prefix }) => address.startsWith(prefix))
        .reduce((changed, { change }) => change(changed), headers),
  })
  return {
    fetch: globalThis.fetch,
    // Nothing that the practice world asks for may leave the machine.
    lookup: (host) => Promise.reject(new Error(`${host} is not a name of the practice world.`)),
    connect: (address, port) =>
      ['127.0.0.1', '::1'].includes(address)
        ? connectTo(address, port)
        : Promise.reject(new Error(`${address} is outside the practice world.`)),
    isOnline: () =>
      Object.values(networkInterfaces()).some((addresses) => addresses?.some(({ internal }) => !internal)),
    changeRequestHeaders(prefix, change) {
      changes.push({ prefix, change })
      mac.tell('watchRequests', { prefix })
    },
    clearCaches: () => mac.call('clearCaches'),
  }
}
