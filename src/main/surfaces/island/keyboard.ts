import type { AppWindow } from '../../../platform/windows.ts'
import type { IslandModel } from './model.ts'

export type Keyboard = ReturnType<typeof createKeyboard>

/** Switches the window's keyboard focus, and records which changes were the island's own. */
export function createKeyboard(model: IslandModel) {
  let focusable = false
  let selfFocusAt = 0
  let gaveUpKeyboard = false

  function markIslandSelfFocus(): void {
    selfFocusAt = Date.now()
  }

  function setFocusable(on: boolean): void {
    const { window } = model
    if (!window || on === focusable) return
    markIslandSelfFocus()
    if (!on && window.isFocused()) gaveUpKeyboard = true
    focusable = on
    window.setFocusable(on)
  }

  /** The system may report only later that a window which gave up the keyboard has lost the focus. */
  const hasKeyboard = () => model.window?.isFocused() === true && !gaveUpKeyboard

  function focus(): void {
    setFocusable(true)
    // Focusing a hidden window would show it on some systems.
    if (!model.window?.isVisible() || hasKeyboard()) return
    markIslandSelfFocus()
    model.window.focus()
  }

  return {
    markIslandSelfFocus,
    setFocusable,
    selfFocusAt: () => selfFocusAt,
    gaveUpKeyboard: () => gaveUpKeyboard,

    take(): void {
      model.keyboardUnused = false
      focus()
    },

    /** Takes the keyboard although the user has not asked for it. An island that they then leave alone still closes. */
    takeUnasked(): void {
      if (hasKeyboard()) return
      focus()
      model.keyboardUnused = true
    },

    /** Returns the keyboard to the user's app. A later click on the island may take it again. */
    release(): void {
      setFocusable(false)
      setFocusable(model.phase.focusable)
    },

    /** Call with each new window, which must have been created unfocusable. */
    attach(window: AppWindow): void {
      focusable = false
      window.on('focus', () => {
        gaveUpKeyboard = false
      })
      // The hand-off to System Settings hides the window and changes its focusability directly.
      window.on('hide', () => {
        if (!window.isVisible()) setFocusable(false)
      })
    },
  }
}
