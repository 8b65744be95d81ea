import { asObject, textOr } from '../../../../shared/util/json.ts'
import { type ActionLogEntry, keptSteps } from '../../loop/action-log/entries.ts'
import type { AskHook } from '../base/deps.ts'
import type { AskFootprints } from './footprints.ts'

export interface TrajectoryDraft {
  ask: string
  app: string
  steps: { tool: string; target?: string; skill?: string }[]
  verified: boolean
}

/** The path that an ask took, for later asks of the same kind. An ask that only answered has none. */
export function trajectoryOf(
  entries: readonly ActionLogEntry[],
  openedApps: Iterable<string>,
): TrajectoryDraft | null {
  const ask = entries.find((entry) => entry.t === 'ask')?.said
  const end = entries.findLast((entry) => entry.t === 'end')
  const steps = keptSteps(entries).flatMap((entry) => {
    if (entry.result.tool === 'answer') return []
    const skill = textOr(asObject(entry.input)?.skill, '')
    return { tool: entry.result.tool, ...(entry.target && { target: entry.target }), ...(skill && { skill }) }
  })
  if (!ask || !end || steps.length === 0) return null
  const [firstOpened = ''] = openedApps
  const app = end.front?.app || entries.find((entry) => entry.t === 'plan')?.front?.app || firstOpened
  return { ask, app, steps, verified: end.status === 'done' && end.done_basis === 'verified' }
}

export const trajectoryHook = (
  footprints: AskFootprints,
  record: (draft: TrajectoryDraft) => unknown,
): AskHook => ({
  afterAsk({ request, entries }) {
    const trajectory = trajectoryOf(entries, footprints.of(request.ask_id).openedApps)
    return trajectory && record(trajectory)
  },
})
