/*
 * Decides where a finished ask is shown: as a plain answer, through the guide or on the lesson
 * card. The checks run in order and the first match wins, with the plain answer as the fallback.
 */
import type { LoopOutcome } from '../../../shared/loop/outcome.ts'
import { isSubstantive } from './closing-lines.ts'

export type LoopEndSurface = 'answer' | 'guide' | 'lesson'

interface LoopEnd {
  answer: string
  mode?: string
  outcome?: LoopOutcome
  /** The ask sent a guide event. */
  guideHeld: boolean
  /** No step of the ask acted. */
  onlyAnswers: boolean
  ask: string
}

const LESSON_ASK_RE = /^(?:please )?(?:explain|teach me|walk me through|help me understand)\b/i

const hasVerifiedGuide = (outcome: LoopOutcome | undefined) =>
  outcome?.steps.some(({ tool, state }) => tool === 'guide' && state === 'verified') ?? false

function loopGuideHandsOff(outcome: LoopOutcome | undefined): boolean {
  // A stopped ask is not handed to the guide, even when a guide step was verified before the stop.
  if (!outcome || outcome.status === 'stopped') return false
  return (outcome.status === 'done' && outcome.steps.length === 0) || hasVerifiedGuide(outcome)
}

const loopEndsOnLessonCard = ({ outcome, answer, onlyAnswers, ask }: LoopEnd) =>
  outcome?.status === 'done' && onlyAnswers && isSubstantive(answer) && LESSON_ASK_RE.test(ask.trim())

export function loopEndSurface(end: LoopEnd): LoopEndSurface {
  // This must come before the guide check, which a done outcome without steps would pass although
  // no guide was verified.
  if (end.mode === 'show_how' && isSubstantive(end.answer) && !hasVerifiedGuide(end.outcome)) return 'answer'
  if (end.guideHeld && loopGuideHandsOff(end.outcome)) return 'guide'
  return loopEndsOnLessonCard(end) ? 'lesson' : 'answer'
}
