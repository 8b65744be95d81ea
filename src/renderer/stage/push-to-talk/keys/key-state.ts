import type { PttMods } from '../../../../shared/ipc/ptt.ts'
import { createListeners } from '../../../../shared/util/listeners.ts'
import type { PttTrigger } from '../../../../shared/voice/ptt-trigger.ts'
import { isWindowsTrigger } from '../../../shared/spoken-lines/key-names.ts'
import { triggerOfKeys } from '../adoption/triggers-of-keys.ts'
import { type HeldKeys, NO_KEYS } from './combos.ts'

interface KeyStateDeps {
  page: Window
  onPttMods(listener: (mods: PttMods) => void): () => void
  trigger(): PttTrigger
}

export type KeyState = ReturnType<typeof createKeyState>

/**
 * The trigger's keys, as the native helper and the page's own key events report them. Neither is enough: the helper
 * needs a permission, and the page hears keys only while it has the focus.
 */
export function createKeyState({ page, onPttMods, trigger }: KeyStateDeps) {
  const changed = createListeners<[keys: HeldKeys]>('held keys')
  const codes = new Set<string>()
  let native: PttMods = { fn: false, ctrl: false }
  let own = NO_KEYS
  let held = NO_KEYS

  function update(): void {
    const isWindows = isWindowsTrigger(trigger())
    const next: HeldKeys = isWindows
      ? { ...NO_KEYS, trigger: native.ctrl || native.key === true || triggerOfKeys(codes) === trigger() }
      : { ...own, fn: native.fn || own.fn, ctrl: native.ctrl || own.ctrl }
    const isSame = (Object.keys(next) as (keyof HeldKeys)[]).every((key) => next[key] === held[key])
    if (isSame) return
    held = next
    changed.emit(held)
  }

  function readKey(event: KeyboardEvent): void {
    const isDown = event.type === 'keydown'
    if (isDown) codes.add(event.code)
    else codes.delete(event.code)
    own = {
      fn: event.key === 'Fn' ? isDown : event.getModifierState('Fn'),
      alt: event.altKey,
      ctrl: event.ctrlKey,
      trigger: false,
    }
    update()
  }

  function clearOwn(): void {
    codes.clear()
    own = NO_KEYS
    update()
  }

  const listening = new AbortController()
  const { signal } = listening
  page.addEventListener('keydown', readKey, { signal })
  page.addEventListener('keyup', readKey, { signal })
  page.addEventListener('blur', clearOwn, { signal })
  const stopMods = onPttMods((mods) => {
    native = mods
    update()
  })

  return {
    held: () => held,
    /** Returns an unsubscribe function. */
    onChange: changed.add,
    /** Forgets all keys, because a finished turn may swallow their release. */
    clear(): void {
      native = { fn: false, ctrl: false }
      clearOwn()
    },
    dispose(): void {
      listening.abort()
      stopMods()
    },
  }
}
