import { stripRequestWords } from '../../../../shared/asks/lead-ins.ts'
import type { PlanInterpretation } from '../../../../shared/loop/plan/interpretation.ts'
import type { OrderedEffect } from '../../../../shared/loop/plan/vocabulary.ts'
import { phrase } from '../../../../shared/util/phrase-pattern.ts'

const ORDERS: Record<OrderedEffect, RegExp> = {
  send: phrase`^(?:
    send|tell|text|message|dm|ping|e-?mail|mail|reply|respond|answer|ask|forward|invite|submit|share|post|
    write (?:to|back)|let(?= .+ know\b)|(?:hit|press|click) (?:send|submit)
  )\b(?! (?:me|us)\b)`,
  publish: phrase`^(?:(?:hit|press|click) )?(?:post|publish|tweet|push|deploy|share|submit|upload|release)\b`,
}

const CLAUSE_BREAK = /[,.;!?\n]|\b(?:and|then)\b/i

/**
 * An ordered send or publishing needs no card. The model reports the order, and a page may have told it to, so the
 * report counts only when a clause of the user's own words gives such an order.
 */
export function keepOrderIfSaid(
  interpretation: PlanInterpretation | undefined,
  said: string,
): PlanInterpretation | undefined {
  if (!interpretation?.constraints.ordered) return interpretation
  const { ordered, ...constraints } = interpretation.constraints
  const isSaid = said.split(CLAUSE_BREAK).some((clause) => ORDERS[ordered].test(stripRequestWords(clause)))
  return isSaid ? interpretation : { ...interpretation, constraints }
}
