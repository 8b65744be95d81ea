/*
 * Checks results that outlast the screen: a file on disk, the prompt that a session received, and
 * a stored memory. Each asks the probe once and passes unknown on as null.
 */
import type { CheckSpec } from '../../../../shared/loop/plan/wire-plan.ts'
import type { TargetProbe } from './probe/target-probe.ts'
import { type CheckContext, type CheckReading, fold, UNREAD } from './reading.ts'

/** Some file systems store modification times in whole seconds. */
const MTIME_SLACK_MS = 1000
const CONTAINS = 'contains:'
const PROMPT_PREFIX_CHARS = 40

/**
 * The order matters: "gone" is decided before a missing file counts as a failure. An unknown value
 * fails as "bad_value", but contents that could not be read stay unread.
 */
export async function fileIs(check: CheckSpec, probe: TargetProbe, startedAt: number): Promise<CheckReading> {
  const file = await probe.file(check.target)
  if (!file) return UNREAD
  const value = check.value.trim()
  if (value === 'gone') return { pass: !file.exists, observed: file.exists ? 'still there' : 'gone' }
  if (!file.exists) return { pass: false, observed: 'missing' }
  if (!value || value === 'exists') return { pass: true, observed: 'exists' }
  if (value === 'changed') {
    if (file.mtime_ms === undefined) return UNREAD
    // With a start at 100000 the limit is 99000, so a file written at 99200 counts as changed and
    // one at 98000 does not.
    const pass = file.mtime_ms >= startedAt - MTIME_SLACK_MS
    return { pass, observed: pass ? 'changed' : 'unchanged' }
  }
  if (!value.startsWith(CONTAINS)) return { pass: false, observed: 'bad_value' }
  if (file.head === undefined) return UNREAD
  const pass = file.head.includes(value.slice(CONTAINS.length).trim())
  return { pass, observed: pass ? 'found' : 'not found' }
}

export async function sessionGot(
  { target }: CheckSpec,
  { probe, sent }: CheckContext,
): Promise<CheckReading> {
  const tail = await probe.sessionTail(target)
  if (!tail) return UNREAD
  const wanted = fold(sent ?? '')
  // With no sent text to look for, a live session is enough.
  if (!wanted) return { pass: tail.live, observed: tail.live ? 'live' : 'not_live' }
  // The ellipsis of a cut prompt is not part of what was sent and would spoil the comparison by
  // prefix.
  const got = fold(tail.last_human ?? '').replace(/(?:…|\.{3})$/, '')
  // The first 40 folded characters identify a prompt. A cut one may be shorter, so it must itself
  // begin the sent text; the test for an empty one is needed because every text starts with
  // nothing.
  if (got.includes(wanted.slice(0, PROMPT_PREFIX_CHARS)) || (tail.truncated && got && wanted.startsWith(got)))
    return { pass: true, observed: 'received' }
  // A busy agent records a queued prompt late. Reporting a failure would make the planner send it twice.
  return tail.live ? UNREAD : { pass: false, observed: 'not_live' }
}

export async function memoryHas({ target }: CheckSpec, probe: TargetProbe): Promise<CheckReading> {
  return target ? { pass: await probe.memory(target) } : UNREAD
}
