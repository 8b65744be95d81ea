import type { RequiredAction } from '../steps/step.ts'

const INTENT_WINDOW_MS = 30_000

/**
 * Tells whether a change of the screen is the learner's doing. Only a click on the ring can be observed, so a step
 * that needs anything else advances on its effect only with `passiveWait`.
 */
export function createCoachActionEvidence(requiredAction: RequiredAction, passiveWait: boolean) {
  let actedAt: number | null = null
  return {
    recordClick(): void {
      if (requiredAction === 'click') actedAt = Date.now()
    },
    canAdvance: (): boolean => passiveWait || (actedAt !== null && Date.now() - actedAt <= INTENT_WINDOW_MS),
  }
}
