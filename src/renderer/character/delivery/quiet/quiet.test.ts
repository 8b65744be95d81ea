import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { chimeHeldForBusy } from './busy-quiet.ts'
import { IDLE_RETRY_MS, IDLE_SETTLE_MS, ResultCheckReminder } from './result-check-reminder.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const ONE = 'One task needs a quick look when you get a chance.'
/**
 * The async form also lets promises settle between timers, which the reminder needs because it
 * awaits its reads.
 */
const wait = (ms: number) => vi.advanceTimersByTimeAsync(ms)

function setUp(mentioned: string[] = []) {
  const stored = new Set(mentioned)
  // Read afresh at each call, so a test can change a flag between two tries.
  const moment = { busy: false, occupied: false, locked: false, inMeeting: false, refused: false }
  const said: string[] = []
  const jarn = {
    resultChecksMentioned: async () => [...stored],
    markResultChecks: vi.fn(async (ids: readonly string[], on: boolean) => {
      for (const id of ids) stored[on ? 'add' : 'delete'](id)
      return true
    }),
    // Changes are never pushed here, so the reminder learns of stored marks only by reading the
    // list.
    onResultChecksChanged: () => () => {},
    resultCheckQuiet: vi.fn(async () => ({ ...moment, reasons: [] })),
  }
  const reminder = new ResultCheckReminder({
    jarn,
    speechContractOn: () => true,
    isBusy: () => moment.busy,
    isUserOccupied: () => moment.occupied,
    say: (line) => !moment.refused && said.push(line) > 0,
  })
  const list = (outcome: string, ...ids: string[]) =>
    reminder.updateSource(
      'background',
      ids.map((id) => ({ id, outcome })),
    )
  return { reminder, jarn, moment, said, list }
}

it('mentions a result once, and again only after it was confirmed in between', async () => {
  const { said, list } = setUp()
  for (const outcome of ['uncertain', 'uncertain', 'verified', 'uncertain']) {
    list(outcome, 'a')
    // Long enough for the first try and one retry, so a wrong repeat would show up. "verified"
    // clears the mark, which makes the last "uncertain" fresh.
    await wait(IDLE_SETTLE_MS + IDLE_RETRY_MS)
  }
  expect(said).toEqual([ONE, ONE])
})

it('says nothing of results that another window mentioned, but counts them with a fresh one', async () => {
  const { said, list } = setUp(['a', 'b'])
  list('uncertain', 'a', 'b')
  await wait(IDLE_SETTLE_MS)
  list('uncertain', 'a', 'b', 'c')
  await wait(IDLE_SETTLE_MS)
  // Only "c" is fresh, but the line counts all three waiting results, hence "a few".
  expect(said).toEqual(['Once you have a sec, there are a few tasks left for you to check.'])
})

it.each(['busy', 'occupied', 'locked', 'inMeeting', 'refused'] as const)(
  'tries again later when %s',
  async (state) => {
    const { moment, said, list } = setUp()
    // Busy and occupied stop the try before the quiet state is read, locked and inMeeting after
    // it. A refused line leaves the result unmentioned, so it stays due.
    moment[state] = true
    list('uncertain', 'a')
    await wait(IDLE_SETTLE_MS)
    expect(said).toEqual([])
    moment[state] = false
    await wait(IDLE_RETRY_MS)
    expect(said).toEqual([ONE])
  },
)

it('does not speak of a result that was mentioned while the quiet state was read', async () => {
  const { reminder, jarn, moment, said, list } = setUp()
  jarn.resultCheckQuiet.mockImplementation(async () => {
    // The mark raises the epoch during the read, so the try that awaits it gives up.
    reminder.noteMentioned(['a'])
    return { ...moment, reasons: [] }
  })
  list('uncertain', 'a')
  await wait(IDLE_SETTLE_MS + IDLE_RETRY_MS)
  expect(said).toEqual([])
})

it('keeps a mention that the main process has not stored yet', async () => {
  const { reminder, jarn, said, list } = setUp()
  // The promise never settles, so the mark stays pending and outweighs the empty stored list that
  // the next refresh reads.
  jarn.markResultChecks.mockReturnValue(new Promise(() => {}))
  list('uncertain', 'a')
  expect(reminder.take()).toBe('Also, one task needs a quick look when you get a chance.')
  list('uncertain', 'a')
  await wait(IDLE_SETTLE_MS)
  expect(said).toEqual([])
})

// The limit itself is already too old, and a reading dated after now does not count.
it.each([
  [89_999, true],
  [90_000, false],
  [-1, false],
])('holds a chime for a quiet reading that is %i ms old: %s', (ageMs, held) => {
  expect(chimeHeldForBusy({ quiet: true, at: 0 }, ageMs)).toBe(held)
})
