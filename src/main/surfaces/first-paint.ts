import type { SystemName } from '../../platform/operating-system.ts'
import type { AppWindow } from '../../platform/windows.ts'
import { pause } from '../../shared/util/pause.ts'

const GIVE_UP_MS = 10_000
const POLL_MS = 50

/** True once the page has mounted something to see. */
const HAS_CONTENT_JS = `(() => {
  const content = document.getElementById('root')?.firstElementChild
  return Boolean(content && content.getClientRects().length > 0)
})()`

type Painted = Pick<AppWindow, 'isDestroyed' | 'isVisible' | 'on'> & {
  page: Pick<AppWindow['page'], 'isDestroyed' | 'run' | 'capture'>
}

/**
 * Forces a paint by capturing the page as soon as it has content. Returns false on timeout, and undefined
 * when it is no longer wanted.
 */
async function paintOnceMounted(window: Painted, wanted: () => boolean): Promise<boolean | undefined> {
  const giveUpAt = Date.now() + GIVE_UP_MS
  while (wanted() && !window.isDestroyed() && !window.page.isDestroyed()) {
    if (Date.now() > giveUpAt) return false
    try {
      if ((await window.page.run(HAS_CONTENT_JS)) === true) {
        await window.page.capture()
        return true
      }
    } catch {
      // The page may be between two documents.
    }
    await pause(POLL_MS)
  }
  return undefined
}

/** Windows reports a hidden window as ready to show only after a paint, and paints it only when asked. */
export async function forceFirstPaintOnWin32(
  window: Painted,
  label: string,
  system: SystemName,
): Promise<void> {
  if (system !== 'win32') return
  let done = false
  window.on('ready-to-show', () => {
    done = true
  })
  window.on('closed', () => {
    done = true
  })
  if ((await paintOnceMounted(window, () => !done)) === false) {
    console.warn(
      `[jarn-desktop] first-paint: ${label} never mounted any content — leaving it to its reveal deadline`,
    )
  }
}

/** Paints a hidden window before its first summons. Returns the time taken, or null when it did not paint. */
export async function prerenderHiddenWindow(window: Painted, label: string): Promise<number | null> {
  const start = Date.now()
  if (!(await paintOnceMounted(window, () => !window.isVisible()))) return null
  const ms = Date.now() - start
  console.log(
    `[jarn-latency] ${label} pre-rendered while hidden in ${ms}ms (first summon skips its first paint)`,
  )
  return ms
}
