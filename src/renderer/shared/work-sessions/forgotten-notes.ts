import type { SavedNote } from '../../../shared/loop/outcome.ts'
import type { SessionTurn, WorkSession } from './session.ts'
import { memorableTitle } from './split.ts'
import { cleanMemoryText, onlySavedNotes } from './turns.ts'

/**
 * The session without the notes, and without the asks that did nothing but save them. It is the given one when it has none
 * of the notes, and null when no ask is left.
 */
export function withoutNotes(session: WorkSession, notes: readonly SavedNote[]): WorkSession | null {
  const isForgotten = (saved: SavedNote) =>
    notes.some(({ id, text }) => (saved.id ? saved.id === id : saved.text === cleanMemoryText(text)))

  const turns = session.turns.flatMap((turn): SessionTurn | [] => {
    const { memories = [], ...rest } = turn
    const kept = memories.filter((saved) => !isForgotten(saved))
    if (kept.length === memories.length) return turn
    if (kept.length > 0) return { ...rest, memories: kept }
    return onlySavedNotes(turn) ? [] : rest
  })
  const count = session.turns.length - turns.length
  const [first] = turns
  if (count === 0)
    return turns.every((turn, at) => turn === session.turns[at]) ? session : { ...session, turns }
  if (!first) return null
  const title = memorableTitle(first.prompt)
  return {
    ...session,
    title,
    subject: title,
    turns,
    turnCount: session.turnCount - count,
    lastError: '',
    lastTarget: '',
  }
}
