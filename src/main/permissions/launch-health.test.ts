/*
 * Runs the launch check against a fake system and compares what it finds, stores, logs and shows
 * on the island. A previous launch is simulated by starting the fake system twice with one user
 * data folder, so the second start finds the record of the first. Tests change the state of the
 * computer through `computer` between calls.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { LAUNCH_HEALTH_DELAY_MS } from './launch-health.ts'
import { startFakeSystem } from './system.testing.ts'

let warn: ReturnType<typeof vi.spyOn>
let log: ReturnType<typeof vi.spyOn>
// The fake clock lets the last test pass the launch delay at once. The console spies keep the
// output quiet and record its lines for comparison.
beforeEach(() => {
  vi.useFakeTimers()
  warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  log = vi.spyOn(console, 'log').mockImplementation(() => {})
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

/**
 * Fields left out get healthy defaults in `launchTwice`, so a case names only what differs. An
 * empty signature stays empty, because defaults replace only undefined.
 */
interface Launch {
  version?: string
  signature?: string
  screen?: string
  ax?: string
  answers?: boolean
}

/** Simulates two launches on one computer and returns what the second one found. */
async function launchTwice(before: Launch, after: Launch) {
  let userData: string | undefined
  let last: ReturnType<typeof startFakeSystem> | undefined
  let found: unknown
  for (const { version = '1.0', signature = 'a1', screen = 'granted', ax = 'granted', answers = true } of [
    before,
    after,
  ]) {
    // The first pass has no folder and takes the one the fake system provides; the second reuses
    // it and so finds the earlier record.
    last = startFakeSystem({ version, userData })
    userData = last.userData
    // Null means that the helper gives no answer at all, which must not be mistaken for `denied`.
    last.computer.native = answers ? { screen, ax, input: 'granted' } : null
    last.computer.signature = signature
    // Drops the warnings of the first launch, so that a test sees only those of the second.
    warn.mockClear()
    found = await last.checkPermissionHealthAtLaunch()
  }
  return { ...last!, found }
}

/**
 * `afterResign` is left out on purpose: `toEqual` treats a missing key like undefined but not like
 * false, so a case that yields false has to say so.
 */
const nothing = { screen: false, ax: false, afterUpdate: false, surfaced: false }

// Each case follows a healthy first launch. The last column is the wording expected in the
// warning, and `not-determined` counts as a loss just like `denied`.
test.each([
  [
    'an update takes a grant',
    { version: '1.1', ax: 'denied' },
    { ax: true, afterUpdate: true },
    'Accessibility after the update (1.0 -> 1.1)',
  ],
  [
    'an update resets all',
    { version: '1.1', screen: 'not-determined', ax: 'denied' },
    { screen: true, ax: true, afterUpdate: true },
    'Screen Recording and Accessibility after the update (1.0 -> 1.1)',
  ],
  [
    'a new signature takes a grant',
    { signature: 'b2', screen: 'denied' },
    { screen: true, afterResign: true },
    'Screen Recording after the helper was re-signed (same version, new signature)',
  ],
])('%s, and the card shows how to restore it', async (_case, after, expected, lost) => {
  const { found, island } = await launchTwice({}, after)
  expect(found).toEqual({ ...nothing, ...expected, surfaced: true })
  expect(warn.mock.calls).toEqual([
    [`[jarn-desktop] permissions: macOS revoked ${lost}; showing the fix before the first task`],
  ])
  // If both permissions are lost, the card's reason names Screen Recording.
  const name = 'screen' in expected ? 'Screen Recording' : 'Accessibility'
  const when = 'afterUpdate' in expected ? ' after the update' : ''
  expect(island.permission?.reason).toBe(
    `macOS switched ${name} off for Jarn${when}. Turn Jarn back on in Privacy & Security, ${name}.`,
  )
})

// In the first case version and signature stay the same, so the loss isn't put down to macOS. In
// the third, a signature missing from the earlier record can't prove a re-signing.
test.each([
  ['the user switched a grant off', {}, { ax: 'denied' }, {}],
  ['nothing was granted before', { ax: 'denied' }, { version: '1.1', ax: 'denied' }, {}],
  ['one signature could not be read', { signature: '' }, { signature: 'b2', ax: 'denied' }, {}],
  ['the signature is new but all is there', {}, { signature: 'b2' }, { afterResign: false }],
  ['the helper does not answer', {}, { version: '1.1', answers: false }, {}],
])('no card when %s', async (_case, before, after, expected) => {
  const { found, island } = await launchTwice(before, after)
  expect(found).toEqual({ ...nothing, ...expected })
  expect(island.permission).toBeNull()
})

test('reads the permissions again when the helper has not answered in time', async () => {
  const { userData } = await launchTwice({}, {})
  const { computer, run, checkPermissionHealthAtLaunch } = startFakeSystem({ version: '1.1', userData })
  computer.native!.ax = 'denied'
  // Only the first call fails, so the check finds the lost grant on a further read.
  run.mockRejectedValueOnce(new Error('timed out'))
  expect(await checkPermissionHealthAtLaunch()).toMatchObject({ ax: true, surfaced: true })
})

test('omits a restored grant from the entries and the card', async () => {
  const fake = await launchTwice({}, { version: '1.1', ax: 'denied' })
  expect(fake.getPermissionHealth().primary?.state).toBe('revoked-after-update')
  fake.computer.native!.ax = 'granted'
  // The refresh doesn't clear the stored revocation; the entry goes because the current state says
  // granted.
  await fake.refreshPermissionState(true)
  expect(fake.getPermissionHealth().entries).toEqual([])
  expect(fake.revocationReasonFor(['screen', 'ax'])).toBe('')
})

test('writes a record at each launch, whatever the previous record held', async () => {
  const { userData, checkPermissionHealthAtLaunch, computer } = startFakeSystem({ version: '2.0' })
  const path = join(userData, 'permission-memory.json')
  const read = () => readFileSync(path, 'utf8')
  await checkPermissionHealthAtLaunch()
  expect(read()).toBe('{"version":"2.0","screen":"granted","ax":"granted","helperId":"a1"}')
  // An unreadable permission keeps its last known value.
  computer.native = null
  await checkPermissionHealthAtLaunch()
  expect(JSON.parse(read())).toMatchObject({ screen: 'granted', ax: 'granted' })
  // A numeric version makes the record unusable. As the helper still gives no answer, there is no
  // earlier value to keep and `unknown` is written.
  writeFileSync(path, '{"version":2}')
  expect(await checkPermissionHealthAtLaunch()).toEqual(nothing)
  expect(JSON.parse(read())).toMatchObject({ version: '2.0', screen: 'unknown' })
})

test('logs one line with the permission health', async () => {
  const fake = startFakeSystem()
  fake.computer.native!.input = 'denied'
  fake.computer.ptt = { alive: false, reason: 'secure-input' }
  fake.scheduleLaunchPermissionHealth()
  // Advances by exactly the default delay and lets the promises of the check settle before the log
  // is compared.
  await vi.advanceTimersByTimeAsync(LAUNCH_HEALTH_DELAY_MS)
  expect(log.mock.calls).toEqual([
    [
      '[jarn-desktop] permission health: helper=ok ptt=secure-input screen=granted ax=granted input=denied mic=granted primary=ptt-secure-input',
    ],
  ])
})
