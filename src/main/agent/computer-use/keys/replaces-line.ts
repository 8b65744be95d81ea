import { ofFocus } from '../../../safety/gate/acts/act-gate.ts'
import type { FocusedField } from './read-back.ts'
import { containsText, type KeysElement } from './selectors.ts'

/** What begins so continues the text that is there. */
export const CONTINUES = /^[\s,;]/
const SHORT_LETTERS = 30

/**
 * Whether this element, which got the focus, is a field of a web page that holds a text. It may be a town or a whole
 * letter: browsers give the editor of a letter any role but that of a text area.
 */
export const holdsLine = ({ target }: Pick<KeysElement, 'target'>, field: FocusedField | null): boolean =>
  !!target?.document && !!field?.value && !!ofFocus(field)?.in_field && field.role !== 'AXTextArea'

/**
 * Whether a new text may replace the old one of such a field although the plan has not said so: little can be lost. In a
 * step for a recipient, also a short text may be the user's message.
 */
export const mayReplace = (old: string, text: string, recipient?: string): boolean =>
  containsText(text, old) || (!recipient && (old.match(/[\p{L}\p{N}]/gu)?.length ?? 0) <= SHORT_LETTERS)
