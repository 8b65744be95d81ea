import { chordOf } from '../../../../shared/desktop/keys.ts'
import { fieldOf, ITEM_ROLES, roleOf } from './roles.ts'
import type { GateControl } from './vocabulary.ts'

const DELETE_CHORD_RE = /^(?:cmd|ctrl)\+(?:alt\+|shift\+)?(?:backspace|delete)$/
const DELETE_KEY_RE = /^(?:shift\+)?(?:backspace|delete)$/

/** Whether the key deletes what is selected, such as a file or a mail, and not text that is being edited. */
export function deletesSelection(combo: string, focused: GateControl | undefined): boolean {
  const key = chordOf(combo)
  if (fieldOf(focused)) return false
  return DELETE_CHORD_RE.test(key) || (DELETE_KEY_RE.test(key) && ITEM_ROLES.has(roleOf(focused)))
}
