/*
 * Adds to the practice sites' network what depends on this computer and on the Mac, which asks
 * back for the changed headers of requests.
 */
import { networkInterfaces } from 'node:os'
import type { Network } from '../network.ts'
import type { Mac } from './mac.ts'
import { createWorldNetwork, type PracticeSites } from './world-network.ts'

type Change = Parameters<Network['changeRequestHeaders']>[1]

export function createNetwork(mac: Mac, sites: PracticeSites): Network {
  const changes: { prefix: string; change: Change }[] = []
  mac.answer({
    // Matching changes run in the order of registration, each on the result of the one before;
    // without a match the headers return as they came.
    requestHeaders: ({ address, headers }) =>
      changes
        .filter(({ prefix }) => address.startsWith(prefix))
        .reduce((changed, { change }) => change(changed), headers),
  })
  return {
    ...createWorldNetwork(sites),
    isOnline: () =>
      Object.values(networkInterfaces()).some((addresses) => addresses?.some(({ internal }) => !internal)),
    changeRequestHeaders(prefix, change) {
      changes.push({ prefix, change })
      mac.tell('watchRequests', { prefix })
    },
    clearCaches: () => mac.call('clearCaches'),
  }
}
