import { join } from 'node:path'
import type { Platform } from '../../platform/platform.ts'
import { IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import { NAMED_SOURCE_CHANNEL, QUICK_IPC } from '../../shared/ipc/web-reads.ts'
import { registerDomainOp } from '../ipc/domain-channels.ts'
import type { Lifecycle } from '../lifecycle/lifecycle.ts'
import { fetchNamedSource } from '../network/named-source.ts'
import { QuickFetcher } from '../network/quick/fetcher.ts'
import { createQuickWarmUp } from '../network/quick/warm-up.ts'
import type { Surfaces } from '../surfaces/install.ts'
import { createTaskSurfaces } from '../surfaces/task-surfaces.ts'

const QUICK_CACHE_FILE = 'quick-answers-cache.json'

interface WebReadsDeps {
  platform: Platform
  lifecycle: Lifecycle
  surfaces: Surfaces
}

/** Fetches for the pages: JSON from a fixed list of hosts, and the text of a public page. */
export function installWebReads({ platform, lifecycle, surfaces }: WebReadsDeps): void {
  const { application, messages, network, power } = platform
  const { requireTaskSurface } = createTaskSurfaces(surfaces)

  lifecycle.onStart('web-reads', () => {
    const fetcher = new QuickFetcher({
      fetch: network.fetch,
      cachePath: join(application.paths.userData, QUICK_CACHE_FILE),
    })
    registerDomainOp(messages, IPC_DOMAIN.connectors, QUICK_IPC.fetchJson, (event, request) => {
      requireTaskSurface(event)
      return fetcher.fetchJson(request)
    })
    registerDomainOp(messages, IPC_DOMAIN.connectors, NAMED_SOURCE_CHANNEL, (event, url) => {
      requireTaskSurface(event)
      return fetchNamedSource(url, network)
    })

    const warmUp = createQuickWarmUp({
      network,
      // The hosts belong to third parties, so they are not contacted for a user who has never needed them.
      skipReason: () => (fetcher.isEmpty ? 'unused' : network.isOnline() ? undefined : 'offline'),
    })
    void warmUp.resolveQuickHosts()
    power.on('unlock-screen', () => void warmUp.warmQuickHosts('unlock'))
  })
}
