/*
 * Checks the clock measurement and the scheduling around it without real clocks or timers.
 * `fakePage` plays scripted pings whose durations move a shared `now`, so the expected offsets can
 * be worked out by hand. `run` puts that page under an aligner, records its waits and reports, and
 * holds the latest timer until `next` fires it.
 */
import { expect, test } from 'vitest'
import { soon } from '../../tests/soon.testing.ts'
import type { ClockAlignment, ClockReply } from '../shared/ipc/diagnostics.ts'
import { createClockAligner, measureClockOffset } from './clock-aligner.ts'

type Ping = ClockReply | undefined | 'fails'

/** A page whose clock advances only during a ping, with a main clock that is 100 ms ahead. */
function fakePage(pings: { ms: number; reply?: Ping }[]) {
  let now = 1_000_000
  let sent = 0
  return {
    perfNow: () => now,
    wallNow: () => Math.floor(now),
    pings: () => sent,
    async ping() {
      const { ms, reply } = pings[sent % pings.length] ?? { ms: 1 }
      sent += 1
      now += ms
      if (reply === 'fails') throw new Error('no answer')
      return reply ?? { mainMs: now - ms / 2 + 100 }
    },
  }
}

test('uses the fastest answered ping, and the earlier one on a tie', async () => {
  const page = fakePage([
    { ms: 4 },
    { ms: 1, reply: 'fails' },
    { ms: 3 },
    { ms: 1, reply: { mainMs: Number.NaN } },
    { ms: 3, reply: { mainMs: 5 } },
    { ms: 1, reply: {} },
    { ms: 5 },
    { ms: 1, reply: 'fails' },
  ])
  // The 3 ms ping gives an uncertainty of 3 / 2 + 0.5 = 2 and an offset of 100 - 0.5 = 99.5.
  // Failures, `NaN` and a missing `mainMs` are not counted, which leaves four samples. The tied
  // ping counts as one, but its `mainMs` of 5 is not used.
  expect(await measureClockOffset(page, 8)).toEqual({
    tracing: true,
    best: { offsetMs: 99.5, uncertaintyMs: 2, rttMs: 3, samples: 4 },
  })
})

function run(pings: { ms: number; reply?: Ping }[]) {
  const page = fakePage(pings)
  const waits: number[] = []
  const reports: ClockAlignment[] = []
  let due: (() => void) | undefined
  const aligner = createClockAligner({
    ...page,
    report: async (alignment) => {
      reports.push(alignment)
      // A rejected report must not keep the aligner from scheduling its next timer.
      throw new Error('nobody listens')
    },
    setTimer(fire, ms) {
      waits.push(ms)
      due = fire
      return ms
    },
    clearTimer: () => {
      due = undefined
    },
    whenIdle: (idle) => idle(),
  })
  /** Fires the pending timer and waits for the run to finish. */
  async function next() {
    const before = waits.length
    due?.()
    await soon.passes(() => expect(waits.length).toBe(before + 1))
  }
  return { aligner, waits, reports, next, page, pending: () => due !== undefined }
}

test('retries a poor run soon, at most five times, and repeats a good one after a minute', async () => {
  const poor = run([{ ms: 5 }])
  poor.aligner.alignNow()
  poor.aligner.start()
  // Idle callbacks run at once here, so this call meets a run in progress and is dropped: eight
  // pings, not sixteen.
  poor.aligner.alignNow()
  await soon.passes(() => expect(poor.waits).toEqual([2000]))
  expect(poor.page.pings()).toBe(8)
  for (let n = 0; n < 6; n += 1) await poor.next()
  // A 5 ms ping has an uncertainty of 3, above the target of 2. After five retries the sixth run
  // resets the count and waits a minute, and the seventh begins retrying again.
  expect(poor.waits).toEqual([2000, 2000, 2000, 2000, 2000, 60_000, 2000])
  expect(poor.reports).toHaveLength(7)

  const good = run([{ ms: 3 }])
  good.aligner.start()
  // 3 / 2 + 0.5 is exactly the target of 2, which still counts as good.
  await soon.passes(() => expect(good.waits).toEqual([60_000]))
  expect(good.aligner.last()).toEqual(good.reports[0])
  good.aligner.stop()
  expect(good.pending()).toBe(false)
  good.aligner.alignNow()
  expect(good.page.pings()).toBe(8)
})

test('stops pinging when the main process is not tracing', async () => {
  const { aligner, waits, reports, page } = run([{ ms: 1 }, { ms: 1 }, { ms: 1, reply: { enabled: false } }])
  aligner.start()
  await soon.passes(() => expect(page.pings()).toBe(3))
  // Lets the rest of the run finish, so that a stray report or timer would show up below.
  await new Promise((done) => setTimeout(done))
  aligner.alignNow()
  aligner.start()
  expect([page.pings(), waits, reports, aligner.last()]).toEqual([3, [], [], undefined])
})
