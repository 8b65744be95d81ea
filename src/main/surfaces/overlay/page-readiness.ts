import type { MessageEndpoint } from '../../../platform/messages.ts'
import type { Page } from '../../../platform/pages.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import { OVERLAY_READY_CHANNEL } from '../../../shared/ipc/workspaces.ts'
import { createListeners } from '../../../shared/util/listeners.ts'
import { registerDomainOn } from '../../ipc/domain-channels.ts'

export const OVERLAY_READY_FALLBACK_MS = 3000
export const OVERLAY_SEND_QUEUE_MAX = 200

/** Tracks which overlay pages have subscribed to their events. */
export function createPageReadiness() {
  const listening = new WeakSet<Page>()
  const signals = createListeners<[pageId: number]>('overlay readiness')

  return {
    listenForReadyPages(messages: MessageEndpoint): void {
      registerDomainOn(
        messages,
        IPC_DOMAIN.overlay,
        OVERLAY_READY_CHANNEL,
        { callers: ['overlay'] },
        ({ sender }) => signals.emit(sender.id),
      )
    },

    /** Holds a new page's events until it is ready. A page that never says so gets them some time after its load. */
    queueSendsUntilReady(page: Page): void {
      const send = page.send.bind(page)
      let queue: Parameters<Page['send']>[] | null = []
      page.send = (...message) => {
        if (!queue) return send(...message)
        if (queue.push(message) > OVERLAY_SEND_QUEUE_MAX) queue.shift()
      }
      function flush(): void {
        const held = queue ?? []
        queue = null
        for (const message of held) send(...message)
      }
      const unsubscribe = signals.add((id) => {
        if (id !== page.id) return
        listening.add(page)
        flush()
      })
      page.on('loaded', () => void setTimeout(flush, OVERLAY_READY_FALLBACK_MS).unref())
      page.on('destroyed', unsubscribe)
    },

    /** Resolves whether the page is ready. One that did not report in time counts as ready while it exists. */
    waitForSurface(page: Page, limitMs: number): Promise<boolean> {
      if (page.isDestroyed()) return Promise.resolve(false)
      if (listening.has(page) && page.canReceive()) return Promise.resolve(true)
      return new Promise((resolve) => {
        function settle(isReady: boolean) {
          clearTimeout(timer)
          for (const stop of stops) stop()
          resolve(isReady)
        }
        const timer = setTimeout(() => settle(page.canReceive() && page.address() !== ''), limitMs).unref()
        const stops = [
          page.on('destroyed', () => settle(false)),
          signals.add((id) => id === page.id && settle(true)),
        ]
      })
    },
  }
}
