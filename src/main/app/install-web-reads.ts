import type { Platform } from '../../platform/platform.ts'
import { IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import { QUICK_IPC } from '../../shared/ipc/web-reads.ts'
import { registerDomainOp } from '../ipc/domain-channels.ts'
import { TASK_PAGES } from '../ipc/own-pages.ts'
import type { Lifecycle } from '../lifecycle/lifecycle.ts'
import { QuickFetcher } from '../network/quick/fetcher.ts'
import { createQuickWarmUp } from '../network/quick/warm-up.ts'

interface WebReadsDeps {
  platform: Platform
  lifecycle: Lifecycle
}

/** Fetches JSON from a fixed list of hosts for the pages. */
export function installWebReads({ platform, lifecycle }: WebReadsDeps): void {
  const { messages, network, power } = platform

  lifecycle.onStart('web-reads', () => {
    const cachePath = lifecycle.keep('webAnswers', {
      asks: () => fetcher.erase(),
      memory: () => fetcher.erase(),
    })
    const fetcher: QuickFetcher = new QuickFetcher({ fetch: network.fetch, cachePath })
    registerDomainOp(
      messages,
      IPC_DOMAIN.connectors,
      QUICK_IPC.fetchJson,
      { callers: TASK_PAGES },
      (_event, request) => fetcher.fetchJson(request),
    )

    const warmUp = createQuickWarmUp({
      network,
      // The hosts belong to third parties, so they are not contacted for a user who has never needed them.
      skipReason: () => (fetcher.isEmpty ? 'unused' : network.isOnline() ? undefined : 'offline'),
    })
    void warmUp.resolveQuickHosts()
    power.on('unlock-screen', () => void warmUp.warmQuickHosts('unlock'))
  })
}
