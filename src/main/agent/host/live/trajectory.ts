import { maskToldSecrets } from '../../../../shared/memory/looks-secret.ts'
import { asObject, textOr } from '../../../../shared/util/json.ts'
import type { TrajectoryInput } from '../../../world/store/trajectories.ts'
import { askEntryOf } from '../../loop/action-log/ask-index.ts'
import { type ActionLogEntry, keptSteps } from '../../loop/action-log/entries.ts'

/**
 * The path that an ask took, for later asks of the same kind. An ask that only answered has none. One that changed memory
 * has none either, because "forget that I …" tells the forgotten fact.
 */
export function trajectoryOf(
  entries: readonly ActionLogEntry[],
  openedApps: Iterable<string>,
): TrajectoryInput | null {
  const ask = askEntryOf(entries)
  const end = entries.findLast((entry) => entry.t === 'end')
  const kept = keptSteps(entries)
  const changedMemory = kept.some(({ result }) => result.tool === 'memory_write')
  // Work that led to "I can't tell" is no path to repeat.
  const lacksSomething = entries.findLast((entry) => entry.t === 'plan')?.plan?.interpretation?.lacks
  const verified = end?.status === 'done' && end.done_basis === 'verified' && !lacksSomething
  const steps = kept.flatMap((entry) => {
    const { tool, state } = entry.result
    // A later ask must not repeat the attempts that failed on the way.
    if (tool === 'answer' || (verified && ['failed', 'skipped'].includes(state))) return []
    const skill = textOr(asObject(entry.input)?.skill, '')
    return { tool, ...(entry.target && { target: entry.target }), ...(skill && { skill }) }
  })
  if (!ask || ask.secret || changedMemory || !end || steps.length === 0) return null
  const [firstOpened = ''] = openedApps
  const app = end.front?.app || entries.find((entry) => entry.t === 'plan')?.front?.app || firstOpened
  return {
    ask: maskToldSecrets(ask.said),
    app,
    steps,
    verified,
  }
}
