import { readFileSync } from 'node:fs'
import type { CrewRun } from '../../../shared/crews/crew.ts'
import type { CrewFocusReport } from '../../../shared/crews/focus-report.ts'
import { asObject, parseJson } from '../../../shared/util/json.ts'
import type { UserWindowRestore } from '../contract/screen.ts'

/** A crew as it is stored in its "crew.json". */
export interface CrewRecord {
  version: 1
  run: CrewRun
  /** What each worker reported at its end, by the worker's id. */
  reports: Record<string, string>
  stopped?: true
  /** Why the application stopped it. Absent when the user did. */
  stopReason?: string
  /** Set while the crew is held at its safety net: the workers that were paused for it. */
  budgetPaused?: string[]
  /** Set while the user's window is narrowed. */
  userWindow?: UserWindowRestore
  focus?: CrewFocusReport
}

/** Returns null for a file that is missing, damaged or of another crew. */
export function readCrewRecord(path: string, id: string): CrewRecord | null {
  let text = ''
  try {
    text = readFileSync(path, 'utf8')
  } catch {
    return null
  }
  const record = asObject(parseJson(text))
  const run = asObject(record?.run)
  if (record?.version !== 1 || run?.id !== id || !Array.isArray(run.workers)) return null
  return { reports: {}, ...record } as unknown as CrewRecord
}

/** Covers what a restart must find exactly. Progress, costs and tiles may be some seconds old. */
export function durableKey({ run, reports, ...record }: CrewRecord): string {
  return JSON.stringify([
    run.status,
    run.workers.map(({ id, state, taskId }) => [id, state, taskId]),
    record.budgetPaused,
    run.budgetAsk,
    run.budgetUsd,
    record.stopped,
    record.stopReason,
    record.userWindow,
    Object.keys(reports).length,
    run.taskId,
    run.outcome !== undefined,
    run.error !== undefined,
    run.changes,
    run.doneCard,
    run.dismissedAt,
  ])
}
