/*
 * Filters what a model proposes to remember down to a few cleaned, new texts. Facts and rules
 * share one filter and differ in the cleaner; facts reported inside plans are first collected from
 * the action log.
 */
import { cleanLearned, cleanLearnedRule } from '../../../../shared/memory/learned.ts'
import { normText } from '../../../../shared/util/norm-text.ts'
import { listOf } from '../../../../shared/util/present.ts'
import type { ActionLogEntry, EntryOf } from '../action-log/entries.ts'
import { canLearnFrom } from './learn-request.ts'

const LEARNED_MAX = 3

/**
 * Texts are compared in normalized form, and each accepted one joins `seen`, so repeats within
 * `raw` drop out too. The limit comes last, so rejected texts use up none of the three places.
 */
function keepNew(raw: unknown, known: readonly string[], clean: (text: unknown) => string | null): string[] {
  const seen = new Set(known.map(normText))
  const isNew = (text: string) => !seen.has(normText(text)) && seen.add(normText(text))
  return listOf(raw)
    .flatMap((text) => clean(text) ?? [])
    .filter(isNew)
    .slice(0, LEARNED_MAX)
}

export const keptPostLearned = (raw: unknown, known: readonly string[]): string[] =>
  keepNew(raw, known, cleanLearned)

export const keptPostLearnedRules = (raw: unknown, known: readonly string[]): string[] =>
  keepNew(raw, known, cleanLearnedRule)

/** The facts that the planner reported with the plans that were not refused. */
export function learnedFacts(entries: readonly ActionLogEntry[]): string[] {
  if (!canLearnFrom(entries)) return []
  const plans: EntryOf<'plan'>[] = []
  for (const entry of entries) {
    // A refusal follows the plan it refers to, so it removes the last plan collected if the turns
    // match.
    if (entry.t === 'plan') plans.push(entry)
    else if (entry.t === 'plan_refused' && plans.at(-1)?.turn === entry.turn) plans.pop()
  }
  return keptPostLearned(
    plans.flatMap(({ plan }) => listOf(plan?.learn)),
    [],
  )
}
