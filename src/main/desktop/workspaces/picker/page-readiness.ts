import type { MessageEndpoint } from '../../../../platform/messages.ts'
import type { Page } from '../../../../platform/pages.ts'
import { IPC_DOMAIN } from '../../../../shared/ipc/ipc.ts'
import { OVERLAY_READY_CHANNEL } from '../../../../shared/ipc/workspaces.ts'
import { registerDomainOn } from '../../../ipc/domain-channels.ts'

/** Tracks which overlay pages are ready, and waits for the others. */
export function createPageReadiness(messages: MessageEndpoint) {
  const listening = new Set<number>()
  const waiting = new Set<() => void>()
  registerDomainOn(messages, IPC_DOMAIN.overlay, OVERLAY_READY_CHANNEL, ({ sender }) => {
    listening.add(sender.id)
    for (const look of [...waiting]) look()
  })

  /** Resolves whether the page is ready. One that did not report in time counts as ready while it exists. */
  return function waitForSurface(page: Page, limitMs: number): Promise<boolean> {
    const isReady = () => listening.has(page.id) && page.canReceive()
    if (isReady()) return Promise.resolve(true)
    if (page.isDestroyed()) return Promise.resolve(false)
    return new Promise((resolve) => {
      function settle(ready: boolean) {
        clearTimeout(timer)
        waiting.delete(look)
        stopListening()
        resolve(ready)
      }
      const look = () => {
        if (isReady()) settle(true)
      }
      const timer = setTimeout(() => settle(page.canReceive() && page.address() !== ''), limitMs)
      timer.unref()
      const stopListening = page.on('destroyed', () => settle(false))
      waiting.add(look)
    })
  }
}
