import { ofFocus } from '../../../safety/gate/acts/act-gate.ts'
import type { FocusedField } from './read-back.ts'
import type { KeysElement } from './selectors.ts'

/** What begins so continues the text that is there. */
export const CONTINUES = /^[\s,;]/

/** Whether this element, which got the focus, is a one-line field of a web page that holds a text. */
export const holdsLine = ({ target }: Pick<KeysElement, 'target'>, field: FocusedField | null): boolean =>
  !!target?.document && !!field?.value && !!ofFocus(field)?.in_field && field.role !== 'AXTextArea'

/**
 * Whether a text that is typed right after this element got the focus is a new value. A longer field may hold a text that
 * the user is writing.
 */
export const replacesLine = (
  element: Pick<KeysElement, 'target'>,
  field: FocusedField | null,
  text: string,
): boolean => holdsLine(element, field) && !CONTINUES.test(text)
