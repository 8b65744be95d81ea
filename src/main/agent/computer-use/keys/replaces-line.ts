import { ofFocus } from '../../../safety/gate/acts/act-gate.ts'
import type { FocusedField } from './read-back.ts'
import type { KeysElement } from './selectors.ts'

/** What begins so continues the text that is there. */
export const CONTINUES = /^[\s,;]/

/**
 * Whether a text that is typed right after this element got the focus is a new value: that of a one-line field of a web
 * page. A longer field may hold a text that the user is writing.
 */
export const replacesLine = (
  { target }: Pick<KeysElement, 'target'>,
  field: FocusedField | null,
  text: string,
): boolean =>
  !!target?.document &&
  !!field?.value &&
  !!ofFocus(field)?.in_field &&
  field.role !== 'AXTextArea' &&
  !CONTINUES.test(text)
