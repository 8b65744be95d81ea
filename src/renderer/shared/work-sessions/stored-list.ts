/*
 * Reads the saved sessions out of page storage and writes them back within a size limit. Reading
 * drops entries without a string id, gives fallbacks to damaged fields and validates the ledgers
 * again. Writing sorts the newest first, and both the size loop and the single retry after a
 * refused write shrink the list by the same step.
 */
import type { SavedNote } from '../../../shared/loop/outcome.ts'
import { asObject, numberOr, parseJson, textOr } from '../../../shared/util/json.ts'
import { listOf, objectsOf, presentFields } from '../../../shared/util/present.ts'
import type { PageStorage } from '../memory/store/backing.ts'
import type { SessionTurn, WorkSession } from './session.ts'
import { readStoredLedgers } from './task-ledger.ts'
import { foldOldestTurns } from './turns.ts'

export const MAX_SESSIONS = 40
const MAX_STORE_BYTES = 300_000
const SHRINK_FOLD_TURNS = 5

/** One step towards a smaller list. Undefined when there is nothing left to drop. */
function shrinkOnce(list: readonly WorkSession[]): WorkSession[] | undefined {
  // Whole sessions go first, from the end, where the caller's sorting has put the oldest. Only a
  // lone session has its turns folded, and one turn stays: of 4 turns, min(5, 3) folds 3.
  const [only, second] = list
  if (second) return list.slice(0, -1)
  if (!only || only.turns.length <= 1) return undefined
  return [foldOldestTurns(only, Math.min(SHRINK_FOLD_TURNS, only.turns.length - 1))]
}

/** Earlier versions stored a note as its text. */
function withSavedNotes({ memories, ...turn }: SessionTurn): SessionTurn {
  const notes = listOf(memories).map(
    (note) => (typeof note === 'string' ? { text: note } : note) as SavedNote,
  )
  return { ...turn, ...presentFields({ memories: notes }) }
}

export function readSessions(storage: PageStorage, key: string): WorkSession[] {
  return objectsOf(parseJson(storage.getItem(key) ?? ''))
    .filter(({ id }) => typeof id === 'string')
    .map(({ taskLedger, parkedTaskLedgers, completedTaskLedgers, ...stored }) => ({
      ...(stored as unknown as WorkSession),
      updatedAt: numberOr(stored.updatedAt, 0),
      summary: textOr(stored.summary, ''),
      turns: (listOf(stored.turns).filter(asObject) as WorkSession['turns']).map(withSavedNotes),
      urls: listOf(stored.urls).filter(asObject) as WorkSession['urls'],
      ...readStoredLedgers({ taskLedger, parkedTaskLedgers, completedTaskLedgers }),
    }))
}

/** Stores the newest sessions that fit. Returns false when the storage refused them. */
export function writeSessions(storage: PageStorage, key: string, sessions: readonly WorkSession[]): boolean {
  let list = sessions.toSorted((a, b) => b.updatedAt - a.updatedAt).slice(0, MAX_SESSIONS)
  // The loop ends because each pass removes a session or at least one turn. A lone session with a
  // single turn is stored even when it is above the limit.
  while (JSON.stringify(list).length > MAX_STORE_BYTES) {
    const smaller = shrinkOnce(list)
    if (!smaller) break
    list = smaller
  }
  const store = (attempt: WorkSession[] | undefined) => {
    try {
      if (attempt) storage.setItem(key, JSON.stringify(attempt))
      return attempt !== undefined
    } catch {
      return false
    }
  }
  // When nothing is left to drop, the retry gets undefined and reports false without touching the
  // storage.
  return store(list) || store(shrinkOnce(list))
}
