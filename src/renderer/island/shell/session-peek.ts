import type { RealtimeLineState } from '../../../shared/island/records.ts'
import { backgroundPeekLine } from '../../../shared/speech/tasks/peek-line.ts'
import type { BackgroundTask } from '../../../shared/tasks/task.ts'
import { ownLine } from '../../shared/platform-wording.ts'
import { timeOf } from '../tasks/model/lists.ts'
import type { IslandModeInputs } from './mode-choice.ts'

interface SessionPeekInputs extends IslandModeInputs {
  active?: boolean
  thinking?: boolean
  /** The answer changed since the peek came up. */
  answerChanged?: boolean
}

/** The user opened the line, or holds a turn open on it. */
export function isVoiceOpened(realtime: RealtimeLineState | null | undefined): boolean {
  if (!realtime) return false
  return Boolean(realtime.pttTurnOpen) || (!realtime.ambient && realtime.status !== 'ended')
}

export function sessionPeekYields(inputs: SessionPeekInputs): boolean {
  const { signInFirst, question, permission, active, thinking, listening, review, answerChanged } = inputs
  const reasons = [signInFirst, question, permission, active, thinking, listening, review, answerChanged]
  return reasons.some(Boolean) || isVoiceOpened(inputs.realtime)
}

/** Returns the background task that the line tells of: of several with the same line, the one that changed last. */
export function taskOfPeek(
  line: string | null | undefined,
  tasks: readonly BackgroundTask[],
): BackgroundTask | undefined {
  const told = tasks.filter(
    (task) =>
      task.status !== 'running' &&
      task.status !== 'queued' &&
      !(task.crew || task.dismissedAt) &&
      ownLine(backgroundPeekLine(task)) === line,
  )
  return told.sort(
    (one, other) =>
      timeOf(other.updatedAt) - timeOf(one.updatedAt) || timeOf(other.createdAt) - timeOf(one.createdAt),
  )[0]
}
