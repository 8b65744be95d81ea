import type { Rectangle } from '../../../../platform/screen.ts'
import type { AppWindow } from '../../../../platform/windows.ts'
import { applyOverlayBounds, coversDisplay } from '../windows.ts'

/**
 * Returns a function that puts an overlay on a display, shows it without the focus and returns its bounds. `repaint`
 * runs once for each turn of the event loop in which a visible overlay was shown, moved or resized.
 */
export function createOutlineFrame(repaint: () => void) {
  const states = new WeakMap<AppWindow, { displayKey?: string }>()

  function watch(window: AppWindow) {
    let pending: NodeJS.Timeout | undefined
    function schedule(): void {
      if (pending) return
      pending = setTimeout(() => {
        pending = undefined
        if (!window.isDestroyed() && window.isVisible()) repaint()
      })
    }
    for (const event of ['show', 'moved', 'resized'] as const) window.on(event, schedule)
    const state: { displayKey?: string } = {}
    states.set(window, state)
    return state
  }

  return function prepareOutlineFrame(window: AppWindow, display?: Rectangle): Rectangle {
    const state = states.get(window) ?? watch(window)
    const displayKey = JSON.stringify(display)
    if (display && (displayKey !== state.displayKey || !coversDisplay(window, display))) {
      applyOverlayBounds(window, display)
      state.displayKey = displayKey
    }
    if (!window.isVisible()) window.showInactive()
    return window.bounds()
  }
}
