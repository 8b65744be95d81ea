/*
 * Writes the threads as one line each under a heading, within a byte limit. If the text is too
 * long, a thread is dropped and the rest is rendered again, until it fits or one thread is left.
 * The choice of what to drop relies on the threads being sorted newest first.
 */
import { basename } from 'node:path'
import { calendarDays } from '../../../../shared/util/calendar-days.ts'
import { ellipsize } from '../../../../shared/util/cut-text.ts'
import { countOf } from '../../../../shared/util/words.ts'
import { cutBytes } from '../../loop/fitting/byte-cuts.ts'
import type { WorkThread } from './build.ts'

const THREADS_MAX_BYTES = 2400
const PAUSED_KEPT = 2
const HEAD =
  "WORK THREADS (this Mac's Claude Code sessions, git history and plan docs; what the user works on and where each was left off):"
const END_WORDS = { mid_task: 'mid-task', waiting_on_user: 'waiting on the user', done: 'finished' }

/**
 * A time in the future is clamped to "today". Day 1 is "yesterday", and day 5 runs past the array
 * and gives "5 days ago".
 */
function dayWord(at: number, now: number): string {
  const days = Math.max(0, calendarDays(at, now))
  return ['today', 'yesterday'][days] ?? `${days} days ago`
}

const quoted = (label: string, text: string | undefined, max: number) =>
  text ? `${label} "${ellipsize(text, max)}"` : ''

/**
 * With 3 open and 5 done the counts read "(3 open of 8)"; a plan without items shows none.
 */
function planText({ path, open, done, nextOpen }: NonNullable<WorkThread['plan']>): string {
  const counts = open + done > 0 ? ` (${open} open of ${open + done})` : ''
  return `plan ${path}${counts}${quoted(' next', nextOpen, 50)}`
}

function lineOf(thread: WorkThread, now: number): string {
  const { name, also, sessions, commits, plan, leftOff, ended } = thread
  const others = also.length > 0 ? ` (also: ${also.map((other) => ellipsize(other, 40)).join('; ')})` : ''
  const where = thread.repo ?? basename(thread.folder ?? '')
  // Parts that do not apply are false or empty and are filtered out before joining, so no stray
  // separators remain.
  const parts = [
    sessions > 1 && `${sessions} sessions`,
    `${thread.status} ${dayWord(thread.last, now)}`,
    commits > 0 && countOf(commits, 'commit') + quoted(' e.g.', thread.sampleCommit, 48),
    plan && planText(plan),
    leftOff && quoted('left off', leftOff, 60) + (ended ? ` (${END_WORDS[ended]})` : ''),
  ]
  return `- ${name}${others}${where && ` [${where}]`}: ${parts.filter(Boolean).join(' · ')}`
}

/**
 * Paused threads go first, the oldest before the others, until two are left. Then the oldest
 * active ones go until one remains, and after that the oldest of all. From 3 paused and 2 active,
 * the order is one paused, one active, then whichever is oldest.
 */
function leastNeeded(threads: readonly WorkThread[]): WorkThread | undefined {
  const { paused = [], active = [] } = Object.groupBy(threads, ({ status }) => status)
  if (paused.length > PAUSED_KEPT) return paused.at(-1)
  return (active.length > 1 ? active : threads).at(-1)
}

/** The planner's WORK THREADS block; empty without threads. */
export function renderThreads(
  threads: readonly WorkThread[],
  now: number,
  maxBytes = THREADS_MAX_BYTES,
): string {
  if (threads.length === 0) return ''
  const text = [HEAD, ...threads.map((thread) => lineOf(thread, now))].join('\n')
  // The last thread is cut to size instead of dropped, which ends the recursion and keeps the
  // block from becoming empty.
  if (threads.length === 1 || Buffer.byteLength(text) <= maxBytes) return cutBytes(text, maxBytes)
  const dropped = leastNeeded(threads)
  return renderThreads(
    threads.filter((thread) => thread !== dropped),
    now,
    maxBytes,
  )
}
