/*
 * Exercises the queue of one-time events with an in-memory setup: a clock that the tests move by
 * hand, predictable ids and a `send` that acknowledges what it gets unless told otherwise. The
 * tests read the stored state directly, since that is what survives a restart, and cover
 * acknowledgement, older installs, the signup window, the limits and unrecognised state.
 */
import { expect, it, vi } from 'vitest'
import type { LifecycleEvent } from '../../../shared/backend/protocol/attribution.ts'
import { createTestStorage } from '../../account/client.testing.ts'
import { createDesktopLifecycle } from './lifecycle-queue.ts'

const KEY = 'desktopLifecycleV1'
const MINUTE = 60_000
const DAY = 24 * 60 * MINUTE
const START = Date.parse('2026-03-01T10:00:00.000Z')

function install() {
  const storage = createTestStorage()
  const clock = { now: START }
  const send = vi.fn(async ({ event_id }: LifecycleEvent) => ({ accepted: true, event_id }))
  let ids = 0
  const queue = createDesktopLifecycle({
    storage,
    now: () => clock.now,
    // The first twelve hex digits are 0000000000ff in each id, which makes the random half of the
    // client id 255; the counter at the end tells the ids apart.
    uuid: () => `00000000-00ff-4000-8000-${String(++ids).padStart(12, '0')}`,
    appVersion: '1.2.3',
    send,
  })
  return { storage, clock, send, queue, state: () => storage.get(KEY) }
}
const ids = (send: ReturnType<typeof install>['send']) => send.mock.calls.map(([{ event_id }]) => event_id)

it('reports the first launch until it is acknowledged', async () => {
  const { queue, send, state } = install()
  // Without stored state there is nothing to send, so this flush has no effect.
  await queue.flush()
  await queue.initialize()
  await queue.initialize()
  send.mockRejectedValueOnce(new Error('offline'))
  send.mockResolvedValueOnce({ accepted: false, event_id: 'launch' })
  send.mockResolvedValueOnce({ accepted: true, event_id: 'another' })
  // The first three replies are a failure, a refusal and an acknowledgement of another id, and
  // none settles the event. The fourth does, and the fifth flush finds nothing pending.
  for (let n = 0; n < 5; n++) await queue.flush()
  expect(send).toHaveBeenCalledTimes(4)
  expect(send.mock.lastCall?.[0]).toEqual({
    event_name: 'desktop_first_launch',
    event_id: 'launch-00000000-00ff-4000-8000-000000000002',
    client_id: `255.${START / 1000}`,
    occurred_at: '2026-03-01T10:00:00.000Z',
    app_version: '1.2.3',
  })
  expect(await state()).toMatchObject({ pending: [], completed: ids(send).slice(-1) })
})

it.each(['jarn_distinct_id', 'installTracked', 'installPending', 'onboardingCompleted'])(
  'knows by %s that the install is older',
  async (key) => {
    const { queue, storage, state } = install()
    // Even `false` marks an older install: what counts is that the key has a value.
    await storage.set(key, false)
    await queue.initialize()
    expect(await state()).toMatchObject({ initialized: true, pending: [], completed: [] })
  },
)

// The numbers are minutes from the start: account created, sign-in started, sign-in finished, and
// the current time.
it.each([
  ['within the sign-in', 0, 0, 10, 10, true],
  ['before it', -1, 0, 10, 10, false],
  ['after it', 11, 0, 10, 12, false],
  ['in one that took too long', 5, 0, 31, 31, false],
  ['in one that is not over', 5, 0, 10, 9, false],
  ['too long ago', 0, 0, 10, (7 * DAY) / MINUTE + 1, false],
])('handles an account that was created %s', async (_, created, started, finished, now, taken) => {
  const { queue, clock, state } = install()
  await queue.initialize()
  const at = (minutes: number) => START + minutes * MINUTE
  clock.now = at(now)
  const user = { id: 'ada', created_at: new Date(at(created)).toISOString() }
  await queue.captureSignup(user, at(started), at(finished))
  // The repeat must not add a second event for the same account.
  await queue.captureSignup(user, at(started), at(finished))
  const { pending } = (await state()) as { pending: LifecycleEvent[] }
  // The first pending event is the launch, which `initialize` added.
  expect(pending.slice(1)).toMatchObject(taken ? [{ event_id: 'signup-ada', user_id: 'ada' }] : [])
})

it('holds twenty events, and none for longer than a week', async () => {
  const { queue, clock, send, state } = install()
  await queue.initialize()
  const created_at = new Date(START + 1).toISOString()
  clock.now = START + 1
  // The launch holds one of the twenty places, so the first nineteen signups fit and the last two
  // are dropped.
  for (let n = 0; n < 21; n++) await queue.captureSignup({ id: `user${n}`, created_at }, START, START + 1)
  // The launch is now a week and one millisecond old and expires; the signups are exactly a week
  // old and are still sent.
  clock.now = START + 7 * DAY + 1
  await queue.flush()
  expect(ids(send)).toEqual(Array.from({ length: 19 }, (_, n) => `signup-user${n}`))
  expect(await state()).toMatchObject({
    pending: [],
    expired: ['launch-00000000-00ff-4000-8000-000000000002'],
  })
})

it('leaves an unrecognised stored state unchanged', async () => {
  const { queue, storage, send, state } = install()
  // Lacks `initialized`, so reading it fails and neither operation writes over it.
  await storage.set(KEY, { pending: [] })
  await queue.initialize()
  await queue.flush()
  expect(await state()).toEqual({ pending: [] })
  expect(send).not.toHaveBeenCalled()
  // A recognised state without a client id is given one, and its pending events are kept.
  await storage.set(KEY, { initialized: true, pending: [{ event_id: 'old' }], completed: [] })
  await queue.initialize()
  expect(await state()).toMatchObject({
    client_id: expect.stringMatching(/^\d+\.\d+$/),
    pending: [{ event_id: 'old' }],
  })
})
