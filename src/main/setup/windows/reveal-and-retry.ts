import type { SystemName } from '../../../platform/operating-system.ts'
import type { AppWindow } from '../../../platform/windows.ts'
import { pause } from '../../../shared/util/pause.ts'
import { forceFirstPaintOnWin32 } from '../../surfaces/first-paint.ts'

export type RevealReason = 'ready-to-show' | 'timeout'

export type PageFailure =
  | { kind: 'load' /** The engine's code and name of the error. */; error: string; address: string }
  | { kind: 'process-gone'; reason: string }

interface SetupPage {
  window: AppWindow
  /** Names the window in the log. */
  label: string
  system: SystemName
  /** The window is revealed after this time although its page has not painted. */
  showAfterMs: number
  /** The pauses before the reloads of a page that failed to load. */
  retryDelaysMs: readonly number[]
  /** Shows the window. Called once at most. */
  reveal(why: RevealReason): void
  /** The page can't be shown. The caller destroys the window. */
  failed(failure: PageFailure): void
}

function describe(error: unknown): string {
  const { errno, code, message } = (error ?? {}) as { errno?: number; code?: string; message?: string }
  return [errno, code ?? message].filter((part) => part !== undefined).join(' ')
}

/**
 * Reveals a hidden window once its page has painted, and reloads a page that fails to load. Returns the function
 * that loads a page. Reloads are counted over the window's life, so that a page can't fail forever.
 */
export function revealAndRetry(page: SetupPage) {
  const { window, label, retryDelaysMs } = page
  let open = true
  let revealed = false
  let retries = 0
  let lastLoad = 0

  function reveal(why: RevealReason) {
    if (revealed || !open) return
    revealed = true
    clearTimeout(deadline)
    page.reveal(why)
    if (why !== 'ready-to-show' && window.isVisible())
      console.warn(`[jarn-desktop] ${label}: shown via ${why} (ready-to-show did not fire)`)
  }
  function fail(failure: PageFailure) {
    if (!open) return
    open = false
    clearTimeout(deadline)
    page.failed(failure)
  }

  const deadline = setTimeout(reveal, page.showAfterMs, 'timeout')
  window.on('ready-to-show', () => reveal('ready-to-show'))
  window.on('closed', () => {
    open = false
    clearTimeout(deadline)
  })
  window.page.on('process-gone', ({ reason }) => fail({ kind: 'process-gone', reason: reason || 'unknown' }))
  void forceFirstPaintOnWin32(window, label, page.system)

  /** `builtPage` is loaded when the development server does not serve the page. */
  return async function load(address: string, builtPage?: string): Promise<void> {
    const turn = ++lastLoad
    const isCurrent = () => open && turn === lastLoad
    for (let from = address; isCurrent(); ) {
      try {
        return await window.load(from)
      } catch (error) {
        if (!isCurrent() || (error as { code?: string }).code === 'ERR_ABORTED') return
        const text = describe(error)
        const delay = retryDelaysMs[retries]
        if (delay !== undefined) {
          retries++
          const which =
            retryDelaysMs.length === 1 ? 'retrying once' : `retry ${retries} of ${retryDelaysMs.length}`
          console.warn(`[jarn-desktop] ${label}: load failed (${text}) — ${which} in ${delay}ms`)
          await pause(delay)
        } else if (builtPage && from !== builtPage) {
          console.warn(
            `[jarn-desktop] ${label}: dev server did not serve setup; loading the built page instead`,
          )
          from = builtPage
        } else return fail({ kind: 'load', error: text, address: from })
      }
    }
  }
}
