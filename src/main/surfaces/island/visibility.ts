import type { AppWindow } from '../../../platform/windows.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import { LEAVE_MS } from '../../../shared/island/sizes.ts'
import { createListeners } from '../../../shared/util/listeners.ts'
import { emitDomainEvent } from '../../ipc/domain-events.ts'
import type { Keyboard } from './keyboard.ts'
import { guideActive, type IslandModel, mayFallBehind, RESTING_MODE, visibleWindow } from './model.ts'
import type { Modes } from './modes.ts'
import type { Reveal } from './reveal.ts'
import type { SetupSeal, ShowIslandOptions } from './setup-seal.ts'
import { applyIslandLevel } from './stacking.ts'

/** Later, the user may be typing elsewhere again. */
export const KEYBOARD_WAIT_MS = 5000
/** A show that has waited longer than this for the page is dropped. */
export const PAGE_LOAD_WAIT_MS = 15_000

interface VisibilityDeps {
  modes: Modes
  keyboard: Keyboard
  reveal: Reveal
  seal: SetupSeal
  /** Returns the window, creating it if needed; null while the application shuts down. */
  ensureWindow(): AppWindow | null
  place(): unknown
  resetContent(): void
}

/** Brings the island on screen and takes it off again. */
export function createVisibility(model: IslandModel, deps: VisibilityDeps) {
  const { island } = IPC_DOMAIN
  const { modes, keyboard, reveal } = deps
  const dismissals = createListeners<[]>('island dismissal')
  let leaveTimer: NodeJS.Timeout | undefined
  let waitingShow: { options: ShowIslandOptions; at: number } | null = null

  const leaving = () => leaveTimer !== undefined

  function stopLeaving(): void {
    clearTimeout(leaveTimer)
    leaveTimer = undefined
  }

  /** Returns true when a leave was under way. */
  function cancelPendingLeave(): boolean {
    model.retracting = false
    if (!leaving()) return false
    stopLeaving()
    emitDomainEvent(model.window, island, 'island:shown')
    return true
  }

  function dropPendingShow(): void {
    waitingShow = null
    reveal.cancelPendingReveal()
    reveal.dropWaiters()
  }

  function noteSummons(): void {
    model.summonedAt = Date.now()
    // A busy process may handle the click that summoned the island long after the summons, but within two turns of its loop.
    setImmediate(() =>
      setImmediate(() => {
        model.summonedAt = Date.now()
      }),
    )
  }

  /** Returns true when a hidden island starts to appear. */
  function showIsland(options: ShowIslandOptions = {}): boolean {
    if (deps.seal.holds(options)) return false
    const window = deps.ensureWindow()
    if (!window) return false
    // A click right after an answer to a typed ask has not summoned it, but is meant for another app.
    if (!options.forTask || !window.isVisible()) noteSummons()
    if (options.takesKeyboard) {
      model.keyboardUnused = false
      if (!window.isFocused()) model.awaitsKeyboardUntil = Date.now() + KEYBOARD_WAIT_MS
    }
    cancelPendingLeave()
    modes.enterShownPhase()
    applyIslandLevel(window)
    if (window.isVisible() || reveal.pending()) return false
    if (!model.pageListening) {
      waitingShow ??= { options, at: Date.now() }
      return false
    }
    modes.setIslandMode(model.view.mode)
    emitDomainEvent(window, island, 'island:opened')
    reveal.revealWhenSquashed(window)
    return true
  }

  /** Plays the page's exit animation, then hides the window and runs `finish`. */
  function leaveIsland(preserveView: boolean, finish?: (window: AppWindow) => void): void {
    const { window } = model
    if (!window) return
    stopLeaving()
    dropPendingShow()
    const end = () => {
      stopLeaving()
      window.hide()
      window.setThrottleWhenHidden(true)
      finish?.(window)
      model.retracting = false
      emitDomainEvent(window, island, 'island:leaving', false)
    }
    if (window.isVisible() && model.pageListening) {
      emitDomainEvent(window, island, 'island:leaving', true, preserveView)
      leaveTimer = setTimeout(end, LEAVE_MS)
    } else {
      end()
    }
  }

  function leaveAndReset(afterReset?: () => void): void {
    keyboard.markIslandSelfFocus()
    leaveIsland(false, () => {
      deps.resetContent()
      model.content.askId = null
      modes.enterIdlePhase()
      afterReset?.()
    })
    // What the user types during the exit animation is for their app.
    keyboard.setFocusable(false)
  }

  return {
    showIsland,
    leaving,
    cancelPendingLeave,

    /** Like `dismissIsland`, and the island returns to its resting mode. */
    hideIsland(): void {
      leaveAndReset(() => {
        model.view = { mode: RESTING_MODE }
        deps.place()
      })
    },

    dismissIsland(): void {
      leaveAndReset()
      dismissals.emit()
    },
    /** Returns an unsubscribe function. */
    onIslandDismissed: dismissals.add,

    /** Resets the island without an exit animation and leaves its resting panel on screen. */
    cancelIslandTask(): void {
      const { window } = model
      if (!window) return
      keyboard.markIslandSelfFocus()
      deps.resetContent()
      // A reset keeps the permission card, and so the page keeps its mode.
      if (model.view.mode !== 'permission' || !model.content.permission) modes.setIslandMode(RESTING_MODE)
      if (window.isVisible()) return
      emitDomainEvent(window, island, 'island:shown')
      applyIslandLevel(window)
      reveal.showNow(window)
    },

    endIslandPeek(): void {
      if (visibleWindow(model) && !leaving() && !guideActive(model)) leaveIsland(true)
    },

    /** Retracts the panel or an answer, which the next show brings back as it was. */
    backgroundIsland(): void {
      if (!visibleWindow(model) || leaving() || !mayFallBehind(model)) return
      model.retracting = true
      modes.applyInteractivity()
      leaveIsland(true, (window) => window.setAlwaysOnTop(false))
    },

    /** Runs `run` once the island is on screen. It is dropped if the show is called off. */
    whenIslandShown(run: () => void): void {
      if (visibleWindow(model)) run()
      else if (reveal.pending() || waitingShow) reveal.addWaiter(run)
    },

    isIslandIdleVisible(): boolean {
      const { mode } = model.view
      const idleMode = mode === 'listening' || mode === 'panel'
      return visibleWindow(model) !== null && idleMode && !guideActive(model) && !leaving()
    },

    /** True while the island is on its way to the screen. */
    showPending: () => waitingShow !== null || reveal.pending(),

    resumeWaitingShow(): void {
      if (!waitingShow) return
      const { options, at } = waitingShow
      waitingShow = null
      if (Date.now() - at <= PAGE_LOAD_WAIT_MS) showIsland(options)
      else reveal.dropWaiters()
    },

    /** For when the window has closed. */
    abandon(): void {
      stopLeaving()
      dropPendingShow()
      model.retracting = false
    },
  }
}
