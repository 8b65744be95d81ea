import { on, once, type Release, releaseAll } from '../kernel/events.ts'
import { onFormReset, type TextControl } from './native-forms.ts'

/** How a value has changed: by a script, by typing, or with its form. */
export type ValueChange = 'write' | 'input' | 'reset'

interface Watched {
  listeners: Set<(change: ValueChange) => void>
  stop: Release
}

const watched = new WeakMap<TextControl, Watched>()

const inheritedValue = (el: TextControl) =>
  Object.getOwnPropertyDescriptor(Object.getPrototypeOf(el), 'value')!

/** Types a value into a text field, so that React and others who listen take it for the user's. */
export function typeValue(el: TextControl, value: string) {
  inheritedValue(el).set!.call(el, value)
  el.dispatchEvent(new InputEvent('input', { bubbles: true }))
}

/** Reports what scripts assign to `value`, of which the browser tells nobody. */
function interceptWrites(el: TextControl, report: () => void): Release {
  const own = Object.getOwnPropertyDescriptor(el, 'value')
  const base = own ?? inheritedValue(el)
  const set = (value: string) => {
    base.set!.call(el, value)
    report()
  }
  Object.defineProperty(el, 'value', {
    configurable: true,
    enumerable: base.enumerable!,
    get: () => base.get!.call(el),
    set,
  })
  return () => {
    // Another script may have put its own in this place.
    if (Object.getOwnPropertyDescriptor(el, 'value')?.set !== set) return
    if (own) Object.defineProperty(el, 'value', own)
    else delete (el as Partial<TextControl>).value
  }
}

/** Calls the listener after each change of a text field's value. */
export function watchValue(el: TextControl, listener: (change: ValueChange) => void): Release {
  let known = watched.get(el)
  if (!known) {
    const listeners: Watched['listeners'] = new Set()
    const report = (change: ValueChange) => () => {
      for (const each of [...listeners]) each(change)
    }
    const stop = releaseAll([
      interceptWrites(el, report('write')),
      on(el, 'input', report('input')),
      onFormReset(el, () => el.form, report('reset')),
    ])
    known = { listeners, stop }
    watched.set(el, known)
  }
  const { listeners, stop } = known
  listeners.add(listener)
  return once(() => {
    listeners.delete(listener)
    if (listeners.size > 0) return
    watched.delete(el)
    stop()
  })
}
