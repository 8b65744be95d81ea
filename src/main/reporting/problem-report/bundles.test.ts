/*
 * Checks how asks are summarised, which events a bundle takes in, how it is written to disk, and
 * which files pruning deletes. The tests share a temporary logs folder, made anew for each test,
 * and a silenced console.log spy that is cleared each time. Time is set by a faked Date or passed
 * in as an argument.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync, utimesSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { DIAG_TAG } from '../../../shared/diag/diag.ts'
import { scrubDiagLine } from '../../telemetry/diag/events.ts'
import type { DiagEvent } from '../../telemetry/diag/scrub-event.ts'
import {
  DIAG_BUNDLE_TTL_MS,
  diagBundle,
  pruneDiagBundles,
  summarizeEvents,
  writeDiagBundle,
} from './bundles.ts'

let logs: string
const log = vi.spyOn(console, 'log').mockImplementation(() => {})

beforeEach(() => {
  log.mockClear()
  logs = mkdtempSync(join(tmpdir(), 'jarn-logs-'))
  // Vitest runs the returned function after the test, so the real clock is back and the folder
  // gone even when a test fails.
  return () => {
    vi.useRealTimers()
    rmSync(logs, { recursive: true })
  }
})

const end = (id: string | undefined, outcome: string, wallMs?: number, turns?: number) =>
  ({ e: 'ask.end', t: '', id, outcome, wallMs, turns }) as DiagEvent

// Asks a to e count; f has no end and does not. Ask a keeps its end with 12 turns because the
// later one has 0, while c takes its later end of 2000 ms. The zero of e is left out of the times,
// so 100, 2000, 4000, 4000 give the second value as the median and the fourth as p90.
test('represents an ask by its last meaningful end', () => {
  const summary = summarizeEvents([
    end('a', 'done', 4000, 12),
    end('b', 'aborted', 100),
    end('c', 'error', 9000, 1),
    end('a', 'aborted', 5, 0),
    end('d', 'gave_up', 4000, 3),
    end('c', 'done', 2000, 2),
    end(undefined, 'done', 99_999, 1),
    end('e', 'done', 0, 1),
    { e: 'ask.start', t: '', id: 'f' },
  ])
  expect(summary).toEqual({
    asks: 5,
    medianWallMs: 2000,
    p90WallMs: 4000,
    slowest: [
      { id: 'a', wallMs: 4000, outcome: 'done', turns: 12 },
      { id: 'd', wallMs: 4000, outcome: 'gave_up', turns: 3 },
      { id: 'c', wallMs: 2000, outcome: 'done', turns: 2 },
    ],
  })
  expect(summarizeEvents([])).toEqual({ asks: 0, medianWallMs: null, p90WallMs: null, slowest: [] })
})

test('a bundle holds the last half hour and the launch before it', () => {
  const now = Date.parse('2026-03-01T10:00:00Z')
  vi.useFakeTimers({ toFake: ['Date'], now })
  const emit = (event: object) => scrubDiagLine(`${DIAG_TAG} ${JSON.stringify(event)}`)
  emit({ e: 'app.launch', version: '1.2.3' })
  vi.setSystemTime(now + 45 * 60_000)
  emit({ e: 'ask.end', id: 'a', wallMs: 7 })
  // The window runs from 10:30 to 11:00. It holds the ask of 10:45 but not the launch of 10:00,
  // which is looked up separately.
  expect(diagBundle(now + 60 * 60_000)).toMatchObject({
    kind: 'jarn-diag-bundle',
    version: 2,
    generatedAt: '2026-03-01T11:00:00.000Z',
    windowMinutes: 30,
    launch: { version: '1.2.3' },
    summary: { asks: 1 },
    events: [{ id: 'a' }],
  })

  const result = writeDiagBundle(logs)
  const path = join(logs, 'diag-2026-03-01T10-45-00-000Z.json')
  expect(result).toEqual({ ok: true, path, events: 1 })
  // The round trip through JSON removes undefined fields, which the file cannot hold.
  expect(JSON.parse(readFileSync(path, 'utf8'))).toEqual(JSON.parse(JSON.stringify(diagBundle())))
  expect(log).toHaveBeenCalledWith(`[jarn-desktop] diagnostics bundle → ${path} (1 events)`)
  // No folder can be made below a regular file, so the write fails.
  expect(writeDiagBundle(join(path, 'no-folder'))).toEqual({
    ok: false,
    path: '',
    events: 1,
    error: expect.any(String),
  })
})

test('deletes old bundles and no other files', () => {
  const now = Date.now()
  const make = (name: string, ageMs: number) => {
    writeFileSync(join(logs, name), '')
    // utimesSync takes seconds, hence the division.
    utimesSync(join(logs, name), now / 1000, (now - ageMs) / 1000)
  }
  make('diag-2026-01-01T10-00-00-000Z.json', DIAG_BUNDLE_TTL_MS + 60_000)
  make('diag-2026-01-02T10-00-00-000Z.json', DIAG_BUNDLE_TTL_MS - 60_000)
  make('main.log', DIAG_BUNDLE_TTL_MS * 2)
  make('diag-notes.json', DIAG_BUNDLE_TTL_MS * 2)
  // The second call finds nothing left to delete, and it logs nothing either.
  expect([pruneDiagBundles(logs, now), pruneDiagBundles(logs, now)]).toEqual([1, 0])
  expect(readdirSync(logs)).toEqual(['diag-2026-01-02T10-00-00-000Z.json', 'diag-notes.json', 'main.log'])
  expect(log.mock.calls).toEqual([['[jarn-desktop] diagnostics: removed 1 bundle(s) older than 14 days']])
  expect(pruneDiagBundles(join(logs, 'no-folder'))).toBe(0)
})
