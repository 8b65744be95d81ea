/*
 * Joins the assessment day, the drift and the uncommitted files into one line, leaving out the
 * parts that have nothing to say.
 */
import { countOf } from '../../../../shared/util/words.ts'
import type { Freshness } from './model/records.ts'

/** "Assessed Dec 28 · 2 commits since · 1 uncommitted file" */
export function freshnessLine({ verdict, assessedAt, ahead, dirtyFiles }: Freshness): string {
  const day =
    assessedAt > 0 && new Date(assessedAt).toLocaleDateString(undefined, { month: 'short', day: 'numeric' })
  // A drifted verdict with ahead at 0 adds no part, so the line does not speak of 0 commits.
  const since =
    verdict === 'drifted' && ahead > 0
      ? `${countOf(ahead, 'commit')} since`
      : verdict === 'stale' && 'out of date'
  return (
    [day && `Assessed ${day}`, since, dirtyFiles > 0 && countOf(dirtyFiles, 'uncommitted file')]
      .filter(Boolean)
      .join(' · ') || 'Not assessed yet'
  )
}
