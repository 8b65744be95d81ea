import { trimmedText } from '../../../shared/util/cut-text.ts'
import type { GateDecision } from './rules/request.ts'

const LABEL_MAX = 80

/** An action that waits for the user's yes. */
export interface DangerHold {
  danger: 'money' | 'destructive' | 'publish'
  label: string
  /** What to ask the user, when the danger does not say it. */
  question?: string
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
  const { decision, rules, why, effect, question } = decided
  if (decision === 'deny') {
    const error = `gate-deny ${rules[0] ?? ''} ${why}: the structured safety gate refused this action; nothing was done.`
    return { ok: false, error }
  }
  return {
    danger: effect === 'money' ? 'money' : effect === 'delete' ? 'destructive' : 'publish',
    label: trimmedText(label, LABEL_MAX) || trimmedText(fallback, LABEL_MAX) || 'this control',
    ...(question && { question }),
  }
}
