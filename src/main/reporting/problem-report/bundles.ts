/*
 * Builds a snapshot of recent diagnostic events with a summary of the asks in them, saves it as a
 * JSON file, and deletes saved files past their age limit. diagBundle feeds both writeDiagBundle
 * and the problem report. Writing and pruning are tied by the file name: what writeDiagBundle
 * produces has to match BUNDLE_NAME, or pruning would pass over it.
 */
import { mkdirSync, readdirSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { DIAG_SCHEMA_VERSION } from '../../../shared/diag/diag.ts'
import { attempt } from '../../../shared/util/attempt.ts'
import { numberOr } from '../../../shared/util/json.ts'
import { messageOf } from '../../../shared/util/message-of.ts'
import { recentDiagEvents } from '../../telemetry/diag/events.ts'
import type { DiagEvent } from '../../telemetry/diag/scrub-event.ts'
import { askEnds } from './ask-ends.ts'

const MINUTE_MS = 60_000
const DAY_MS = 24 * 60 * MINUTE_MS
const BUNDLE_WINDOW_MS = 30 * MINUTE_MS
export const DIAG_BUNDLE_TTL_MS = 14 * DAY_MS
/** A saved problem report is a bundle too. */
const BUNDLE_NAME = /^(?:diag|problem-report)-\d{4}-\d\d-\d\dT[\d-]+Z\.json$/
const SLOWEST_ASKS = 3

export interface AskSummary {
  asks: number
  /** Null without an ask that took any time. */
  medianWallMs: number | null
  p90WallMs: number | null
  slowest: { id: string; wallMs: number; outcome: string; turns: number }[]
}

/** The last half hour's events, as attached to a problem report. */
export interface DiagBundle {
  kind: 'jarn-diag-bundle'
  version: number
  generatedAt: string
  windowMinutes: number
  launch: DiagEvent | null
  summary: AskSummary
  events: DiagEvent[]
}

/**
 * Takes the value at the nearest rank of an ascending list: for 4 values and a share of 0.9,
 * ceil(3.6) - 1 picks index 3. An empty list gives index -1 and so null.
 */
function percentile(sorted: readonly number[], share: number): number | null {
  return sorted[Math.ceil(sorted.length * share) - 1] ?? null
}

export function summarizeEvents(events: readonly DiagEvent[]): AskSummary {
  const asks = Array.from(askEnds(events), ([id, end]) => ({
    id,
    wallMs: numberOr(end.wallMs, 0),
    outcome: String(end.outcome ?? ''),
    turns: numberOr(end.turns, 0),
  }))
  // Asks without a measured time have 0 here and would pull the percentiles down. They still count
  // in the number of asks.
  const wallTimes = asks
    .map(({ wallMs }) => wallMs)
    .filter((ms) => ms > 0)
    .sort((a, b) => a - b)
  return {
    asks: asks.length,
    medianWallMs: percentile(wallTimes, 0.5),
    p90WallMs: percentile(wallTimes, 0.9),
    slowest: asks.sort((a, b) => b.wallMs - a.wallMs).slice(0, SLOWEST_ASKS),
  }
}

/**
 * The launch is searched for without a time limit, since the application may have started long
 * before the window opens.
 */
export function diagBundle(now = Date.now()): DiagBundle {
  const events = recentDiagEvents(BUNDLE_WINDOW_MS, now)
  return {
    kind: 'jarn-diag-bundle',
    version: DIAG_SCHEMA_VERSION,
    generatedAt: new Date(now).toISOString(),
    windowMinutes: Math.round(BUNDLE_WINDOW_MS / MINUTE_MS),
    launch: recentDiagEvents(Number.POSITIVE_INFINITY).findLast(({ e }) => e === 'app.launch') ?? null,
    summary: summarizeEvents(events),
    events,
  }
}

type BundleResult =
  { ok: true; path: string; events: number } | { ok: false; path: ''; events: number; error: string }

/** Writes the current bundle into the logs folder. */
export function writeDiagBundle(logs: string): BundleResult {
  const bundle = diagBundle()
  const events = bundle.events.length
  // Colons and dots become hyphens, so 10:45:00.000Z is written as 10-45-00-000Z, a form that
  // BUNDLE_NAME accepts.
  const path = join(logs, `diag-${bundle.generatedAt.replace(/[:.]/g, '-')}.json`)
  try {
    mkdirSync(logs, { recursive: true })
    // On POSIX systems the mode lets just the owner read and write a newly created file.
    writeFileSync(path, JSON.stringify(bundle, null, 2), { mode: 0o600 })
  } catch (error) {
    return { ok: false, path: '', events, error: messageOf(error) }
  }
  console.log(`[jarn-desktop] diagnostics bundle → ${path} (${events} events)`)
  return { ok: true, path, events }
}

interface BundleEntry {
  name: string
  mtimeMs: number
}

/**
 * The comparison is strict: a file that is exactly 14 days old stays.
 */
function expiredDiagBundles(entries: readonly BundleEntry[], now: number): string[] {
  return entries.filter(({ mtimeMs }) => now - mtimeMs > DIAG_BUNDLE_TTL_MS).map(({ name }) => name)
}

/** Deletes outdated bundle files. Returns how many. */
export function pruneDiagBundles(logs: string, now = Date.now()): number {
  let names: string[]
  try {
    names = readdirSync(logs).filter((name) => BUNDLE_NAME.test(name))
  } catch {
    // A folder that cannot be read, such as one not created yet, has nothing to prune.
    return 0
  }
  const entries = names.flatMap((name) => {
    // A file can vanish between the listing and this call. It is then skipped, and the others are
    // still handled.
    const mtimeMs = attempt(() => statSync(join(logs, name)).mtimeMs)
    return mtimeMs === undefined ? [] : [{ name, mtimeMs }]
  })
  // The callback yields true after rmSync has returned, so a file that could not be deleted is not
  // counted.
  const removed = expiredDiagBundles(entries, now).filter((name) =>
    attempt(() => {
      rmSync(join(logs, name))
      return true
    }),
  ).length
  if (removed > 0) {
    const days = Math.round(DIAG_BUNDLE_TTL_MS / DAY_MS)
    console.log(`[jarn-desktop] diagnostics: removed ${removed} bundle(s) older than ${days} days`)
  }
  return removed
}
