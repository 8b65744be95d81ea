/*
 * Finds the first visible text field in a group and reports whether it is filled, disabled or
 * read-only. One observer on the group looks for the field again whenever elements come or go, and
 * a second set of watchers follows the field found. Releasing stops both.
 */
import { type Release, releaseAll } from '../kernel/events.ts'
import { type TextControl, watchFieldsets } from './native-forms.ts'
import { watchValue } from './watch-value.ts'

export interface GroupState {
  filled: boolean
  disabled: boolean
  readOnly: boolean
}

export const EMPTY_GROUP: GroupState = { filled: false, disabled: false, readOnly: false }

/** The text field that a group is for. */
export const fieldIn = (group: Element) =>
  group.querySelector<TextControl>('input:not([type="hidden"]), textarea') ?? undefined

/** Reports the state of the text field in a group, at once and on every change. */
export function followField(group: HTMLElement, report: (state: GroupState) => void): Release {
  let field: TextControl | undefined
  let release: Release | undefined

  function read() {
    if (!field) return report(EMPTY_GROUP)
    const { value, readOnly } = field
    // `:disabled` also matches a field inside a disabled fieldset, which its own `disabled`
    // property would not tell.
    report({ filled: value !== '', disabled: field.matches(':disabled'), readOnly })
  }

  function find() {
    const found = fieldIn(group)
    if (found === field) return
    // The old field's watchers must go first, or a removed field would keep triggering reports.
    release?.()
    field = found
    if (field) {
      const attributes = new MutationObserver(read)
      attributes.observe(field, { attributeFilter: ['disabled', 'readonly'] })
      release = releaseAll([
        () => attributes.disconnect(),
        watchValue(field, read),
        watchFieldsets(field, read),
      ])
    }
    read()
  }

  const observer = new MutationObserver(find)
  observer.observe(group, { childList: true, subtree: true })
  find()
  return () => {
    observer.disconnect()
    release?.()
  }
}
