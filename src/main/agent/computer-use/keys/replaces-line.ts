import { ofFocus } from '../../../safety/gate/acts/act-gate.ts'
import type { FocusedField } from './read-back.ts'
import { containsText, type KeysElement } from './selectors.ts'

/** What begins so continues the text that is there. */
export const CONTINUES = /^[\s,;]/
const SHORT_LETTERS = 30

/** Whether one can type where the focus is. The native helper doesn't call a page's number fields editable. */
export const focusTakesText = (focus: FocusedField | null): boolean =>
  !!ofFocus(focus)?.in_field || focus?.role === 'AXIncrementor'

/**
 * Whether this element, which got the focus, is a field of a web page that holds a text. It may be a town or a whole
 * letter, since not every editor of letters has the role of a text area. Those that have it are left out.
 */
export const holdsLine = ({ target }: Pick<KeysElement, 'target'>, field: FocusedField | null): boolean =>
  !!target?.document && !!field?.value && focusTakesText(field) && field.role !== 'AXTextArea'

const isShort = (text: string) => (text.match(/[\p{L}\p{N}]/gu)?.length ?? 0) <= SHORT_LETTERS

/** Whether such a field may hold a letter, in place of a town or a date. */
export const holdsLetter = (element: Pick<KeysElement, 'target'>, field: FocusedField): boolean =>
  holdsLine(element, field) && !isShort(field.value!)

/**
 * Whether a new text may replace the old one of such a field although the plan has not said so: little can be lost. In a
 * step for a recipient, also a short text may be the user's message, but not in a search box.
 */
export const mayReplace = (
  { subrole, value = '' }: FocusedField,
  text: string,
  recipient?: string,
): boolean => subrole === 'AXSearchField' || containsText(text, value) || (!recipient && isShort(value))

/**
 * The key that places the caret at the end of such a field's text. A longer text can have several lines. In a field with
 * a short one, such as a town, "down" may choose from a list.
 */
export const endKeyOf = ({ value = '' }: FocusedField): 'cmd+right' | 'cmd+down' =>
  isShort(value) ? 'cmd+right' : 'cmd+down'
