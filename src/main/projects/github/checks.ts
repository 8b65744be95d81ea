/*
 * Turns check results and workflow runs, as GitHub's command-line tool prints them, into checks
 * that fall into one of four buckets. `parseChecks` and `parseCheckRows` read two different
 * outputs into the same shape. `failedWorkflows` reduces such checks to names, and
 * `sharedFailuresOf` keeps the names that fail on other branches as well.
 */
import { trimmedText } from '../../../shared/util/cut-text.ts'
import { type JsonObject, parseJson } from '../../../shared/util/json.ts'
import { objectsOf } from '../../../shared/util/present.ts'

const NAME_MAX = 120
const SHARED_BRANCHES = 2

export interface PrCheck {
  name: string
  /** May be empty. */
  workflow: string
  bucket: 'pass' | 'fail' | 'pending' | 'skipping'
}

/** 0 when it is missing or malformed. */
export const timeIn = (value: unknown): number => Date.parse(String(value)) || 0

/**
 * A state that is not listed, such as `EXPECTED`, becomes `pending` in `bucketOf`.
 */
const STATUS_BUCKETS: Record<string, PrCheck['bucket']> = { SUCCESS: 'pass', ERROR: 'fail', FAILURE: 'fail' }
/**
 * Here the fallback is `fail`: a completed run with a conclusion such as `CANCELLED` or
 * `TIMED_OUT` did not pass.
 */
const RUN_BUCKETS: Record<string, PrCheck['bucket']> = {
  SUCCESS: 'pass',
  NEUTRAL: 'pass',
  SKIPPED: 'skipping',
  STALE: 'skipping',
}

function bucketOf({ status, state, conclusion }: JsonObject, isStatus: boolean): PrCheck['bucket'] {
  const word = (value: unknown) => trimmedText(value).toUpperCase()
  if (isStatus) return STATUS_BUCKETS[word(state)] ?? 'pending'
  return word(status) === 'COMPLETED' ? (RUN_BUCKETS[word(conclusion)] ?? 'fail') : 'pending'
}

/** The latest result of each check in a pull request's "statusCheckRollup". */
export function parseChecks(rollup: unknown): PrCheck[] {
  const latest = new Map<string, { at: number; check: PrCheck }>()
  for (const row of objectsOf(rollup)) {
    // Rows may lack `__typename`. A commit status then shows itself by its `context` and by having
    // no `conclusion`.
    const isStatus =
      row.__typename === 'StatusContext' || (typeof row.context === 'string' && !('conclusion' in row))
    const name = trimmedText(isStatus ? row.context : row.name, NAME_MAX)
    const workflow = trimmedText(row.workflowName, NAME_MAX)
    // The workflow is part of the key, so a job called `test` in two workflows stays two checks.
    const key = `${workflow}\n${name}`
    const at = timeIn(row.completedAt) || timeIn(row.startedAt)
    // At equal times the later row wins. A row without any time counts as 0: it is kept when it
    // comes first, but never replaces a dated one.
    if (name && at >= (latest.get(key)?.at ?? 0))
      latest.set(key, { at, check: { name, workflow, bucket: bucketOf(row, isStatus) } })
  }
  return [...latest.values()].map(({ check }) => check)
}

const ROW_BUCKETS: Record<string, PrCheck['bucket']> = {
  pass: 'pass',
  fail: 'fail',
  cancel: 'fail',
  skipping: 'skipping',
}

/** The checks that `gh pr checks` lists. */
export const parseCheckRows = (text: string): PrCheck[] =>
  objectsOf(parseJson(text)).flatMap(({ name, workflow, bucket }) =>
    trimmedText(name)
      ? {
          name: trimmedText(name, NAME_MAX),
          workflow: trimmedText(workflow, NAME_MAX),
          bucket: ROW_BUCKETS[String(bucket)] ?? 'pending',
        }
      : [],
  )

/** The names of the failed workflows; a check without one counts by its own name. */
export const failedWorkflows = (checks: readonly PrCheck[]): string[] => [
  ...new Set(checks.filter(({ bucket }) => bucket === 'fail').map(({ workflow, name }) => workflow || name)),
]

/** Those of the workflows whose latest run failed on other branches too, so that this branch is hardly the reason. */
export function sharedFailuresOf(workflows: readonly string[], ownBranch: string, runs: string): string[] {
  // Holds one run for each workflow and branch, so an old failure that a newer run has fixed does
  // not count.
  const latest = new Map<string, { at: number; workflow: string; failed: boolean }>()
  for (const { workflowName, headBranch, status, conclusion, createdAt } of objectsOf(parseJson(runs))) {
    const [workflow, branch, at] = [trimmedText(workflowName), trimmedText(headBranch), timeIn(createdAt)]
    const key = `${workflow}\n${branch}`
    // Unfinished runs are passed over, which leaves the last completed one to speak for its
    // branch.
    if (!workflow || !branch || branch === ownBranch || status !== 'completed') continue
    const known = latest.get(key)
    if (!known || at > known.at) latest.set(key, { at, workflow, failed: conclusion === 'failure' })
  }
  const failures = [...latest.values()].filter(({ failed }) => failed)
  // With failures on branches `a` and `c`, a workflow reaches `SHARED_BRANCHES`; with one on `a`
  // alone it does not.
  return workflows.filter(
    (workflow) => failures.filter((run) => run.workflow === workflow).length >= SHARED_BRANCHES,
  )
}
