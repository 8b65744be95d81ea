/*
 * Checks that the keyboard module asks for focus again while the window still reports a focus it
 * has already given up. The fake window queues its focus changes, so the test decides when
 * `isFocused` and the listeners catch up with what was requested.
 */
import { expect, it } from 'vitest'
import type { AppWindow } from '../../../platform/windows.ts'
import { createKeyboard } from './keyboard.ts'
import type { IslandModel } from './model.ts'

/** A window whose changes of focus become known only when `settle` is called. */
function slowWindow() {
  const listeners = new Map<string, () => void>()
  const changes: boolean[] = []
  let focused = false
  let focusable = false
  const window = {
    isVisible: () => true,
    isFocused: () => focused,
    focus: () => focusable && changes.push(true),
    setFocusable(on: boolean) {
      focusable = on
      if (!on) changes.push(false)
    },
    on: (event: string, listener: () => void) => listeners.set(event, listener),
  } as unknown as AppWindow
  function settle(): void {
    for (const next of changes.splice(0)) {
      if (next === focused) continue
      focused = next
      listeners.get(next ? 'focus' : 'blur')?.()
    }
  }
  return { window, settle }
}

it('takes the keyboard for an answer that arrives before the window is known to have lost it', () => {
  const { window, settle } = slowWindow()
  const model = { window, keyboardUnused: false } as IslandModel
  const keyboard = createKeyboard(model)
  keyboard.attach(window)
  keyboard.take()
  settle()
  keyboard.setFocusable(false)
  // `isFocused` is still true here, so the request goes out only because giving up the keyboard
  // was recorded. The queue then holds false, true.
  keyboard.takeUnasked()
  settle()
  expect([window.isFocused(), model.keyboardUnused]).toEqual([true, true])
})
