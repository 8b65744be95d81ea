import { stripRequestWords } from '../../../../shared/asks/lead-ins.ts'
import type { PlanDestination, PlanInterpretation } from '../../../../shared/loop/plan/interpretation.ts'
import type { OrderedEffect } from '../../../../shared/loop/plan/vocabulary.ts'
import type { Situation } from '../../../../shared/loop/situation.ts'
import { phrase } from '../../../../shared/util/phrase-pattern.ts'
import { tokens } from '../../fast-lane/names/similarity.ts'
import { destinationWords } from './destination-words.ts'

const PRESS = phrase`(?:(?:hit|press|click|tap) (?:on )?(?:the )?)?`

/** "Tell Mara …", "press Send" and "post …" are no such orders: a message is always shown with its recipient first. */
const ORDERS: Record<OrderedEffect, RegExp> = {
  send: phrase`^${PRESS}submit\b`,
  publish: phrase`^${PRESS}(?:publish|push|deploy|submit|upload|release)\b`,
}

const CLAUSE_BREAK = /[,.;!?\n]|\b(?:and|then)\b/i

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
 * Whether the ask itself orders the send or publishing, which then needs no card. The model reports the order, and a
 * page may have told it to, so the user's own words decide.
 */
export function isOrderedByUser(
  { constraints: { ordered }, destination }: PlanInterpretation,
  said: string,
  situation: Place,
): boolean {
  if (!ordered || !destination || !isMeant(destination, said, situation)) return false
  return said.split(CLAUSE_BREAK).some((clause) => ORDERS[ordered].test(stripRequestWords(clause)))
}

export function withoutOrder(interpretation: PlanInterpretation): PlanInterpretation {
  const { ordered, ...constraints } = interpretation.constraints
  return { ...interpretation, constraints }
}
