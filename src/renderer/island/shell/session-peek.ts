import type { RealtimeLineState } from '../../../shared/island/records.ts'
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
