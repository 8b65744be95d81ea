import type { IsDeleted } from '../conversation/is-deleted.ts'
import type { WorkSession } from './session.ts'
import { memorableTitle } from './split.ts'

/** Returns the session itself when none of its turns was deleted, and null when no turn is left. */
export function withoutDeleted(session: WorkSession, isDeleted: IsDeleted): WorkSession | null {
  const turns = session.turns.filter(
    ({ prompt, outcome, memories = [] }) => !isDeleted(prompt, [outcome, ...memories].join(' ')),
  )
  const [first] = turns
  if (turns.length === session.turns.length) return session
  if (!first) return null
  const title = memorableTitle(first.prompt)
  // The summary and the ledgers may tell of the deleted turns too.
  const { taskLedger, parkedTaskLedgers, completedTaskLedgers, ...rest } = session
  return { ...rest, title, subject: title, turns, turnCount: turns.length, summary: '', lastError: '' }
}
