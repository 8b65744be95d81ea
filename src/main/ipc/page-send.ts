import type { Page } from '../../platform/pages.ts'
import { messageOf } from '../../shared/util/message-of.ts'

const guarded = new WeakSet<object>()
const drops = new Map<string, number>()

/** True while the page can take a message. */
export function frameAlive(page: Pick<Page, 'isDestroyed' | 'canReceive'>): boolean {
  try {
    return !page.isDestroyed() && page.canReceive()
  } catch {
    return false
  }
}

/** Wraps the page's `send` so that it drops messages to a dead page and never throws. */
export function guardPageSend<P extends Pick<Page, 'isDestroyed' | 'canReceive' | 'send'>>(
  page: P,
  log: (line: string) => void = console.warn,
): P {
  if (guarded.has(page)) return page
  guarded.add(page)
  const send = page.send
  page.send = (channel, ...args) => {
    if (!frameAlive(page)) {
      const count = (drops.get(channel) ?? 0) + 1
      drops.set(channel, count)
      if (count === 1) {
        log(
          `[jarn-window] dropped '${channel}': the renderer frame is gone (further drops on this channel are counted, not logged)`,
        )
      }
      return
    }
    try {
      send.call(page, channel, ...args)
    } catch (error) {
      log(`[jarn-window] send '${channel}' failed: ${messageOf(error)}`)
    }
  }
  return page
}
