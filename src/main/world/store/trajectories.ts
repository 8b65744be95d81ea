import { createHash } from 'node:crypto'
import type { DatabaseSync } from 'node:sqlite'
import { keywordsOf } from '../../../shared/memory/keywords.ts'
import { normPhrase } from '../../../shared/ranking/facts.ts'
import { trimmedText } from '../../../shared/util/cut-text.ts'
import { parseJson } from '../../../shared/util/json.ts'
import { oneLine } from '../../../shared/util/one-line.ts'
import { listOf } from '../../../shared/util/present.ts'
import { inTransaction } from './database.ts'
import { ftsQuery } from './full-text.ts'

const TEXT_MAX = 240
const APP_MAX = 80
const STEPS_STORED = 8
const STEPS_SHOWN = 6
const WORD_MIN = 3
/** Words of these scripts are often two characters long. */
const SHORT_WORDS = /[\p{Script=Han}\p{Script=Hangul}]/u

interface TrajectoryStep {
  tool: string
  action?: string
  target?: string
  skill?: string
}

export interface TrajectoryInput {
  ask: string
  app: string
  steps: readonly TrajectoryStep[]
  verified: boolean
  summary?: string
  at?: number
}

type AskInApp = Pick<TrajectoryInput, 'ask' | 'app'>

export interface DeletedPaths {
  of: readonly AskInApp[]
  but: readonly AskInApp[]
}

/** The steps that carried out an ask in an app, and how often that worked. */
export interface Trajectory {
  id: string
  ask: string
  app: string
  steps: TrajectoryStep[]
  summary: string
  verifiedCount: number
  failedCount: number
  lastUsedAt: number
  /** The line for the planner. */
  formatted: string
}

export interface RecallOptions {
  /** Its paths come first. */
  app?: string
  limit?: number
}

type Row = Record<'id' | 'ask' | 'app' | 'steps' | 'summary', string> &
  Record<'verified_count' | 'failed_count' | 'last_used_at', number>

function formatTrajectory({ ask, app, summary, verified_count }: Row, steps: readonly TrajectoryStep[]) {
  const path = steps
    .slice(0, STEPS_SHOWN)
    .map(({ tool, action, target, skill }) => [tool, action, target || skill].filter(Boolean).join(':'))
    .join(' -> ')
  const head = `PRIOR WORKING PATH (${app && `${app}, `}verified ${verified_count}x)`
  return oneLine(`${head}: ${summary || ask}${path && ` [${path}]`}`)
}

const storedSteps = (row: Row) => listOf(parseJson(row.steps)) as TrajectoryStep[]

function trajectoryOf(row: Row, steps: TrajectoryStep[]): Trajectory {
  const { id, ask, app, summary } = row
  const counts = { verifiedCount: row.verified_count, failedCount: row.failed_count }
  const formatted = formatTrajectory(row, steps)
  return { id, ask, app, steps, summary, ...counts, lastUsedAt: row.last_used_at, formatted }
}

function idOf(app: string, ask: string): string {
  const key = `${app.toLowerCase()}\0${normPhrase(ask) || ask.toLowerCase()}`
  return `traj:${createHash('sha256').update(key).digest('hex').slice(0, 16)}`
}

export function createTrajectories(db: DatabaseSync) {
  const countVerified = db.prepare(`
    INSERT INTO trajectories VALUES (:id, :ask, :app, :steps, :summary, 1, 0, :at, :at)
    ON CONFLICT (id) DO UPDATE
    SET verified_count = verified_count + 1, steps = :steps, summary = :summary, last_used_at = :at
    RETURNING *`)
  // The steps of a failed run must not replace the ones that worked.
  const countFailed = db.prepare(
    'UPDATE trajectories SET failed_count = failed_count + 1, last_used_at = ? WHERE id = ? RETURNING *',
  )
  const unindex = db.prepare('DELETE FROM trajectories_fts WHERE id = ?')
  const index = db.prepare('INSERT INTO trajectories_fts VALUES (?, ?, ?, ?)')
  const selectAll = db.prepare('SELECT * FROM trajectories')
  const remove = db.prepare('DELETE FROM trajectories WHERE id = ?')
  const search = db.prepare(`
    SELECT trajectories.* FROM trajectories_fts JOIN trajectories USING (id)
    WHERE trajectories_fts MATCH ? ORDER BY rank LIMIT ?`)

  /** A path can be recalled only while it has worked more often than it has failed. */
  function reindex(row: Row): void {
    unindex.run(row.id)
    if (row.verified_count <= row.failed_count) return
    const words = storedSteps(row).flatMap(({ tool, action, target }) => [tool, action, target])
    index.run(row.id, row.ask, row.app, [row.summary, ...words].join(' '))
  }

  return {
    /** Returns null when there is nothing to record. A failure counts only against a path that once worked. */
    recordTrajectory({ verified, at = Date.now(), ...input }: TrajectoryInput): Trajectory | null {
      const [ask, app] = [input.ask.trim(), input.app.trim()]
      const steps = input.steps.filter(({ tool }) => tool.trim())
      if (!ask || steps.length === 0) return null
      const id = idOf(app, ask)
      const values = {
        id,
        at,
        ask: trimmedText(ask, TEXT_MAX),
        app: trimmedText(app, APP_MAX),
        steps: JSON.stringify(steps.slice(0, STEPS_STORED)),
        summary: trimmedText(input.summary ?? ask, TEXT_MAX),
      }
      return inTransaction(db, () => {
        const row = (verified ? countVerified.get(values) : countFailed.get(at, id)) as Row | undefined
        if (!row) return null
        reindex(row)
        return trajectoryOf(row, steps)
      })
    },

    /** Returns whether any was deleted. Must run in a transaction. */
    forget(isForgotten: (text: string) => boolean): boolean {
      const forgotten = (selectAll.all() as Row[]).filter((row) => {
        const words = storedSteps(row).flatMap(({ target, skill }) => [target, skill])
        return isForgotten([row.ask, row.summary, ...words].join(' '))
      })
      for (const { id } of forgotten) for (const statement of [remove, unindex]) statement.run(id)
      return forgotten.length > 0
    },

    /** Deletes these paths but the others, or all. Returns whether there was any. Must run in a transaction. */
    forgetPaths(deleted?: DeletedPaths): boolean {
      const idsOf = (paths: readonly AskInApp[]) => paths.map(({ ask, app }) => idOf(app.trim(), ask.trim()))
      const kept = new Set(idsOf(deleted?.but ?? []))
      const ids = deleted
        ? idsOf(deleted.of).filter((id) => !kept.has(id))
        : (selectAll.all() as Row[]).map(({ id }) => id)
      for (const id of ids) for (const statement of [remove, unindex]) statement.run(id)
      return ids.length > 0
    },

    recallTrajectories(query: string, { app = '', limit = 3 }: RecallOptions = {}): Trajectory[] {
      // Asks share words such as "me" and "the" whatever they are about. A word also finds those that it begins, so "de"
      // would find every path through the Desktop folder.
      const words = keywordsOf(query).filter((word) => word.length >= WORD_MIN || SHORT_WORDS.test(word))
      const match = ftsQuery(words.join(' '))
      const [wanted, preferred] = [Math.max(1, limit), app.trim().toLowerCase()]
      if (!match) return []
      const isPreferred = (row: Row) => Number(!!preferred && row.app.toLowerCase() === preferred)
      return (search.all(match, 3 * wanted) as Row[])
        .sort((a, b) => isPreferred(b) - isPreferred(a))
        .slice(0, wanted)
        .map((row) => trajectoryOf(row, storedSteps(row)))
    },
  }
}
