/*
 * Maps what the island or a background task is doing to the number of a face. Both functions
 * depend on their arguments alone, and anything they do not list gets the neutral face.
 */
import type { IslandMode } from '../../../shared/island/sizes.ts'
import { EXPRESSION } from '../../shared/character/messages.ts'

export interface ExpressionView {
  mode: IslandMode
  transcribing?: boolean
  stopped?: boolean
  thinking?: boolean
  active?: boolean
  listening?: boolean
}

export function notchExpression(view: ExpressionView): number {
  switch (view.mode) {
    case 'listening':
      return view.transcribing ? EXPRESSION.thinking : EXPRESSION.listening
    case 'working':
      // The order of the checks is the priority: a stopped view is sad even while thinking is
      // still set.
      if (view.stopped) return EXPRESSION.sad
      return view.thinking ? EXPRESSION.thinking : EXPRESSION.working
    case 'realtime':
      // Thinking beats active, and active beats listening, so a session that is active while it
      // listens shows the working face.
      if (view.thinking) return EXPRESSION.thinking
      if (view.active) return EXPRESSION.working
      return view.listening ? EXPRESSION.listening : EXPRESSION.neutral
    case 'question':
    case 'permission':
      return EXPRESSION.asking
    default:
      return EXPRESSION.neutral
  }
}

/** Returns the face for a background task. */
export function agentExpression({ status, steps }: { status: string; steps?: readonly unknown[] }): number {
  switch (status) {
    case 'queued':
      return EXPRESSION.thinking
    case 'running':
      // A missing list of steps counts like an empty one.
      return steps?.length ? EXPRESSION.working : EXPRESSION.thinking
    case 'waiting_for_input':
      return EXPRESSION.asking
    case 'completed':
      return EXPRESSION.happy
    case 'failed':
    case 'canceled':
      return EXPRESSION.sad
    // The status is a plain string, so the compiler does not report a value without a case; it
    // ends here.
    default:
      return EXPRESSION.neutral
  }
}
