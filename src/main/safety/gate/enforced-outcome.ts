import { trimmedText } from '../../../shared/util/cut-text.ts'
import type { GateEffect } from './facts/vocabulary.ts'
import { confirmQuestionOf } from './rules/confirm-question.ts'
import type { GateDecision, OpenMessage } from './rules/request.ts'

const LABEL_MAX = 80

/** An action that waits for the user's yes. */
export interface DangerHold {
  danger: 'money' | 'destructive' | 'publish'
  label: string
  /** What the question is about. A yes to a step covers no question of the kind "private_text". */
  kind?: QuestionKind
  question?: string
  message?: OpenMessage
}

export type QuestionKind = 'private_text' | 'grant' | 'post' | 'delete' | 'money'

/** The effect that each danger has. */
export const COMMIT_OF = { money: 'money', destructive: 'delete', publish: 'publish' } as const

export function questionKindOf({ effect, why }: Pick<GateDecision, 'effect' | 'why'>): QuestionKind {
  if (why === 'private_text') return why
  const kinds: Partial<Record<GateEffect, QuestionKind>> = {
    money: 'money',
    delete: 'delete',
    grant: 'grant',
  }
  return kinds[effect] ?? 'post'
}

/** Words the question for a control that is held by its label alone. */
export function heldByLabel(hold: DangerHold): DangerHold {
  const decided = { effect: COMMIT_OF[hold.danger], rules: [], why: 'commit' }
  return { ...hold, kind: questionKindOf(decided), question: confirmQuestionOf(decided, hold) }
}

export interface GateRefusal {
  ok: false
  error: string
}

/** Turns a decision into what its caller acts on. Undefined means that the action may run. */
export function enforcedOutcome(
  decided: GateDecision | null | undefined,
  label?: string,
  fallback?: string,
): GateRefusal | DangerHold | undefined {
  if (!decided || decided.decision === 'allow') return undefined
  const { decision, rules, why, effect, question, message } = decided
  if (decision === 'deny') {
    const error = `gate-deny ${rules[0] ?? ''} ${why}: the structured safety gate refused this action; nothing was done.`
    return { ok: false, error }
  }
  return {
    danger: effect === 'money' ? 'money' : effect === 'delete' ? 'destructive' : 'publish',
    label: trimmedText(label, LABEL_MAX) || trimmedText(fallback, LABEL_MAX) || 'this control',
    kind: questionKindOf(decided),
    question,
    message,
  }
}
