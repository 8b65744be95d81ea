/*
 * Runs settings through verdictRuntimeReadiness and judgeReadinessCheck, and compares the joined
 * reasons for the dispatch and ax-step batteries. A second table gives unsound records to the
 * release parser, which must name their problems and fall back to the empty record. The last test
 * writes a real env file into a temporary folder and checks that the formatted flag line names
 * flags without showing their values.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { tempFolder } from '../../../../../tests/temp-folder.testing.ts'
import { releaseFor, settingsFor } from '../client/client.testing.ts'
import { judgeReleaseProblems, parseJudgeRelease } from '../release/record.ts'
import { flagReport, formatFlagReportLine } from './flag-report.ts'
import { judgeReadinessCheck, type VerdictSettings, verdictRuntimeReadiness } from './readiness.ts'

const EMPTY = parseJudgeRelease(undefined)
/**
 * Matches the registry version of the default question arm, so the row that switches to arm B
 * keeps the live mode and the terms but loses the calibration.
 */
const CLAIMS = {
  JARN_VERDICTS_MODE: 'live',
  JARN_VERDICTS_TERMS_EVIDENCE: 'accepted',
  JARN_VERDICTS_CALIBRATION_REVISION: '1',
  JARN_VERDICTS_CALIBRATED_BATTERIES: 'dispatch, ax-step',
}
/**
 * The order is that in which batteryReadiness pushes its reasons.
 */
const NOTHING = 'shadow,terms-unrecorded,uncalibrated'
/**
 * Beside the claims, this record makes only dispatch live. The claims still calibrate ax-step,
 * which is why its one reason in that row is "shadow" and not "uncalibrated".
 */
const dispatchOnly = parseJudgeRelease(releaseFor(['dispatch']))

// Each row gives a name, the changed settings, and the reasons expected for dispatch and for
// ax-step. On Windows the macOS record still covers dispatch, a text battery, so the mode is live
// and ax-step lacks only its platform. On Linux it covers neither, so the mode falls to shadow as
// well.
it.each<[string, Partial<VerdictSettings>, string, string]>([
  ['the empty record', { release: EMPTY }, NOTHING, NOTHING],
  ['a developer’s claims', { release: EMPTY, env: CLAIMS }, '', ''],
  ['the same claims in a release', { release: EMPTY, env: CLAIMS, development: false }, NOTHING, NOTHING],
  [
    'claims for another revision',
    { release: EMPTY, env: { ...CLAIMS, JARN_JUDGE_QUESTION_ARM: 'B' } },
    'uncalibrated',
    'uncalibrated',
  ],
  [
    'a claim beside a record',
    { release: dispatchOnly, env: { ...CLAIMS, JARN_VERDICTS_MODE: '' } },
    '',
    'shadow',
  ],
  ['a macOS record on Windows', { platform: 'win32' }, '', 'uncalibrated-on-platform'],
  [
    'a macOS record on Linux',
    { platform: 'linux' },
    'shadow,uncalibrated-on-platform',
    'shadow,uncalibrated-on-platform',
  ],
  [
    'a key without its switch',
    { hasEdge: false, env: { KESTOVA_API_KEY: 'k' } },
    'no-transport',
    'no-transport',
  ],
])('reports what is missing with %s', (_name, changes, preRoute, axStep) => {
  const report = judgeReadinessCheck(verdictRuntimeReadiness(settingsFor(changes)))
  expect([report.preRoute.reasons.join(), report.axStep.reasons.join()]).toEqual([preRoute, axStep])
})

it.each([
  [releaseFor([], { extra: 1, v: 2 }), [/^fields must be exactly/, /^v must be 1/]],
  [releaseFor(['lane', 'darwin:lane']), [/^calibration.batteries must be distinct/]],
  [releaseFor(['beos:lane']), [/^calibration.batteries/]],
  [releaseFor([], { images: { measured: false, helps: true } }), [/^images.helps must be null until/]],
])('takes the unsound record %j as empty', (record, problems) => {
  // Compares whole lists, so an additional problem or another order fails too.
  expect(judgeReleaseProblems(record)).toEqual(problems.map((problem) => expect.stringMatching(problem)))
  expect(parseJudgeRelease(record)).toEqual(EMPTY)
})

it('reports flags without their values, and those of the env file that the process lacks', () => {
  const appEnvPath = join(tempFolder(), '.env')
  writeFileSync(appEnvPath, 'JARN_DEBUG=1\nJARN_LOST=hunter2\nOTHER=1')
  // The same secret stands in the process and in the env file, so one check at the end covers both
  // sources.
  const env = { JARN_DEBUG: ' Yes ', JARN_BAKED: 'hunter2' }
  const baked = { main: ['JARN_BAKED'], renderer: {}, dead: ['JARN_OLD'], knownDead: [], dirty: true }
  const line = formatFlagReportLine(flagReport({ env, commit: 'abc1234', appEnvPath, baked }))
  expect(line).toMatch(
    /dirty=true dead=JARN_OLD .*JARN_BAKED:set.*JARN_DEBUG:on.* not-inherited=JARN_LOST profile=/,
  )
  expect(line).not.toContain('hunter2')
})
