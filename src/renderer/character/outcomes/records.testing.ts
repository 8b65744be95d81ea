/*
 * Builds loop outcomes, spoken lines and confirm cards from fixed defaults, which the caller's
 * fields override.
 */
import type { ConfirmCard } from '../../../shared/loop/events.ts'
import type { LoopOutcome, SpokenKind, SpokenLine } from '../../../shared/loop/outcome.ts'

/**
 * A status other than "done" gets the basis "none". A basis among the fields still wins, as they
 * are spread last.
 */
export const outcomeOf = (fields: Partial<LoopOutcome> = {}): LoopOutcome => ({
  ask_id: 'ask-0001',
  status: 'done',
  done_basis: fields.status && fields.status !== 'done' ? 'none' : 'answer',
  turns: 1,
  ms: 10,
  steps: [],
  spoken: [],
  ...fields,
})

export const said = (kind: SpokenKind, text: string): SpokenLine => ({ at: 0, kind, text })

export const cardOf = (fields: Partial<ConfirmCard> = {}): ConfirmCard => ({
  ask_id: 'ask-0001',
  kind: 'confirm',
  confirm_id: 'card-1',
  step: 's1',
  tool: 'files',
  effect: 'delete',
  preview: 'the old drafts',
  ...fields,
})
