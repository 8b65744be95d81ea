import type { SessionTurn, WorkSession } from './session.ts'
import { memorableTitle } from './split.ts'

/** Returns what stays of a turn: the turn itself, a part of it, or null. */
export type KeepTurn = (turn: SessionTurn) => SessionTurn | null

/** Returns the session itself when none of its turns has changed, and null when no turn is left. */
export function withoutDeleted(session: WorkSession, keep: KeepTurn): WorkSession | null {
  const turns = session.turns.flatMap((turn) => keep(turn) ?? [])
  const [first] = turns
  if (turns.length === session.turns.length)
    return turns.every((turn, at) => turn === session.turns[at]) ? session : { ...session, turns }
  if (!first) return null
  const title = memorableTitle(first.prompt)
  // The summary and the ledgers may tell of the deleted turns too.
  const { taskLedger, parkedTaskLedgers, completedTaskLedgers, ...rest } = session
  return { ...rest, title, subject: title, turns, turnCount: turns.length, summary: '', lastError: '' }
}
