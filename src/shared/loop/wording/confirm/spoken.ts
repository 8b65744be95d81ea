import type { ConfirmCard } from '../../events.ts'
import { confirmVerbOf } from './verb.ts'

type Wanted = Pick<ConfirmCard, 'tool' | 'effect' | 'preview' | 'items' | 'items_total'>

/** The files tool deletes nothing for good. A write that replaces a file brings its own question. */
export const movesToTrash = ({ tool, effect }: Pick<ConfirmCard, 'tool' | 'effect'>): boolean =>
  tool === 'files' && effect === 'delete'

/** The question of a card without the names of its items, to be said or shown above them. */
export function spokenConfirm(card: Wanted): string {
  const { effect, preview, items = [], items_total } = card
  const count = items_total ?? items.length
  const object = count > 1 ? `these ${count}` : 'this'
  if (movesToTrash(card)) return `Want me to move ${object} to the Trash?`
  const { verb, kind } = confirmVerbOf(effect, items[0] ?? preview)
  return kind === 'billing' ? `Want me to ${verb}?` : `Want me to ${verb} ${object}?`
}
