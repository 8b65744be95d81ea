/*
 * Builds a verdict client that tests can drive without a network: a mock stands in for the
 * transport, and arrays collect what is logged and stored. The defaults open every gate, so that a
 * test names only the setting it wants to close.
 */
import { vi } from 'vitest'
import { scriptedAnswers } from '../../../../../practice/judge/server.ts'
import { BATTERIES } from '../../../../shared/safety/run-verdict.ts'
import type { Environment } from '../../../config/configuration.ts'
import type { VerdictSettings } from '../readiness/readiness.ts'
import { parseJudgeRelease } from '../release/record.ts'
import type { JudgeTransport } from '../transports/transport.ts'
import { createVerdictsRuntime } from './runtime.ts'

/**
 * Gives the record in its raw form, before parsing. `changes` replaces whole top-level fields, so
 * a new `calibration` must bring its own revision and batteries.
 */
export const releaseFor = (batteries: readonly string[], changes: object = {}) => ({
  v: 1,
  termsEvidence: 'terms of 2026',
  calibration: { revision: 1, batteries },
  images: { measured: false, helps: null },
  ...changes,
})

export const settingsFor = (changes: Partial<VerdictSettings> = {}): VerdictSettings => ({
  env: {},
  development: true,
  release: parseJudgeRelease(releaseFor(BATTERIES)),
  platform: 'darwin',
  hasEdge: true,
  ...changes,
})

/** The real client in front of a judge that answers by the script. */
export function clientForTests(
  script: Parameters<typeof scriptedAnswers>[1],
  changes: Partial<VerdictSettings> & { env?: Environment } = {},
) {
  const judge = vi.fn<JudgeTransport>(async (request) => ({
    status: 200,
    body: { answers: scriptedAnswers(request, script) },
  }))
  const lines: string[] = []
  const rows: object[] = []
  const onSpan = vi.fn()
  const client = createVerdictsRuntime({
    settings: settingsFor(changes),
    edge: judge,
    log: (line) => lines.push(line),
    dataset: { append: (row) => rows.push(row) },
    // Does nothing, so a slow test machine cannot add alerts to `lines`.
    sloCheck() {},
    onSpan,
  })
  // Reads the calls anew each time, so it includes requests made after the client was built.
  const sent = () => judge.mock.calls.map(([request]) => request)
  // `run` belongs to the client built at this moment. A test that changes the settings later must
  // call `client()` again to see the effect.
  return { client, run: client().run, judge, sent, lines, rows, onSpan }
}
