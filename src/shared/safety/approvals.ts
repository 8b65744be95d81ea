import type { CommitEffect, OrderedEffect, Provenance } from '../loop/plan/vocabulary.ts'

/** An approval that holds within the current ask. */
export interface OneShotApproval {
  effect: CommitEffect
  destination?: string
}

/**
 * The approvals that the user gave by ordering a commit, as in "fill it in and submit". A destination that
 * came from content instead of the user still needs its card.
 */
export function orderedApprovals(ordered: OrderedEffect | undefined, from?: Provenance): OneShotApproval[] {
  return ordered && from !== 'read' && from !== 'step' ? [{ effect: ordered }] : []
}
