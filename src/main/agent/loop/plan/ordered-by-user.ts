import type { PlanDestination, PlanInterpretation } from '../../../../shared/loop/plan/interpretation.ts'
import type { Situation } from '../../../../shared/loop/situation.ts'
import { recipientOf } from '../../../safety/gate/facts/destination.ts'
import { tokens } from '../../names/similarity.ts'
import { destinationWords } from './destination-words.ts'

type Place = Pick<Situation, 'front' | 'tabs' | 'sessions'>

/** The user named the destination, or was looking at it. */
function isMeant({ id, display }: PlanDestination, said: string, { front, tabs, sessions }: Place): boolean {
  const inFront = [
    front.window,
    front.url,
    ...tabs.filter(({ active, app }) => active && app === front.app).map((tab) => tab.id),
    ...sessions.filter((session) => session.front).map((session) => session.id),
  ]
  const words = tokens(said)
  return inFront.includes(id) || destinationWords(display).some((word) => words.includes(word))
}

/**
 * Whether the plan's send or publishing may need no card. The model reports the order, and a page may have told it to, so
 * the reading of the user's own words decides.
 */
export const maySubmit = (
  { constraints: { ordered }, destination }: PlanInterpretation,
  said: string,
  situation: Place,
): boolean => !!ordered && !!destination && !recipientOf(destination) && isMeant(destination, said, situation)

export function withoutOrder(interpretation: PlanInterpretation): PlanInterpretation {
  const { ordered, ...constraints } = interpretation.constraints
  return { ...interpretation, constraints }
}
