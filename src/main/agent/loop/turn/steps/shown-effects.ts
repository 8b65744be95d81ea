import type { StepResult } from '../../../../../shared/loop/steps.ts'
import { holds } from '../../checks/reading.ts'
import type { Ask } from '../ask.ts'

/** The look tool's own notes are lines in brackets, and may quote a text that is not there. */
const withoutNotes = (out: string) => out.replace(/^\(.*\)$/gm, '')

/**
 * Counts a step as verified when a later look shows the text for which its checks looked too early. Otherwise the
 * planner would be told to take another route, and do the same thing twice.
 */
export function noteShownEffects({ state }: Ask, earlier: readonly StepResult[], look: StepResult): void {
  if (look.tool !== 'look' || look.state !== 'verified') return
  const text = withoutNotes(look.out ?? '')
  for (const result of earlier) {
    const missed = result.checks.filter(({ pass }) => pass !== true)
    const isShown = missed.every(
      ({ kind, value }) => kind === 'text_visible' && value.trim() && holds(text, value),
    )
    if (missed.length === 0 || !isShown || !state.receipts.get(result.id)?.ok) continue
    for (const check of missed) Object.assign(check, { pass: true, observed: 'found' })
    result.state = 'verified'
    for (const tried of state.tries) if (tried.id === result.id) tried.state = 'verified'
  }
}
