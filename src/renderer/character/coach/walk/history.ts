/*
 * Keeps the running record of a walkthrough, which is sent along with the requests to the backend,
 * and adds what the screen can't show: notes from Jarn and the learner's own words.
 */
import type { CoachHistoryEntry, CurrentTask } from '../../task/current-task.ts'

const COACH_CONTEXT_ACTION = 'context'
const HISTORY_MAX = 40

export type CoachHistory = Pick<CurrentTask, 'history'>

export function noteInHistory(task: CoachHistory, entry: CoachHistoryEntry): void {
  // Replaces the array instead of pushing, so that whoever holds the earlier one can tell by
  // identity that an entry was added. The 41st entry drops the first.
  task.history = [...task.history, entry].slice(-HISTORY_MAX)
}

/** Records something that the backend cannot see on the screen. */
export const noteContext = (task: CoachHistory, note: string): void =>
  noteInHistory(task, { action: COACH_CONTEXT_ACTION, result: 'done', note })

export const noteLearnerWords = (task: CoachHistory, words: string): void =>
  noteInHistory(task, { action: COACH_CONTEXT_ACTION, result: 'said', note: `The learner said: "${words}"` })
