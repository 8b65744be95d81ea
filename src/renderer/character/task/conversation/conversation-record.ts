import { maskToldSecretsForUser } from '../../../../shared/memory/looks-secret.ts'
import type { RecentConversation } from '../../../shared/conversation/recent-conversation.ts'
import type { About } from '../../../shared/conversation/transcript.ts'
import type { TurnDetails } from '../../../shared/work-sessions/session.ts'
import type { CurrentTask } from '../current-task.ts'
import { appendToConversationRing, type RecordedAnswer } from './conversation-ring.ts'
import type { TaskSessions } from './task-sessions.ts'

export interface ConversationRecordDeps {
  task: CurrentTask
  sessions: TaskSessions
  recent: RecentConversation
  storage: Pick<Storage, 'getItem' | 'setItem'>
  /** Null while nobody is signed in. */
  userId(): string | null
}

interface Ending extends TurnDetails {
  answer?: RecordedAnswer
  /** How Jarn's line came about, for the recent conversation. Without it the line is not part of that. */
  saidAs?: 'answer' | 'local-answer'
  about?: About
  /** The ask waits for the user's reply. */
  isOpen?: boolean
}

export type AppendConvo = (outcome: string, ok: boolean, ending?: Ending) => void

/** Returns the function that records how the current ask ended, in every store that keeps the conversation. */
export function createConversationRecord({
  task,
  sessions,
  recent,
  storage,
  userId,
}: ConversationRecordDeps): AppendConvo {
  return (outcome, ok, { answer, saidAs, about, ...details } = {}) => {
    if (saidAs) recent.recordJarnTurn(answer?.answer || outcome, saidAs, about)
    if (!task.ask) return
    // The record of an ask that forgot a note would repeat the note.
    const usedMemory = details.actions?.some(
      ({ tool, state }) => tool === 'memory_write' && state === 'verified',
    )
    if (usedMemory && !details.memories?.length) {
      sessions.discardIfEmpty()
      return
    }
    const user = userId()
    const ask = maskToldSecretsForUser(task.userAsk)
    if (user) appendToConversationRing(storage, user, { ask, outcome, ok, steps: task.history, answer })
    try {
      sessions.sessionRecordTurn(outcome, ok, details)
    } catch (error) {
      console.warn('[jarn-guide] the turn was not recorded', error)
    }
  }
}
