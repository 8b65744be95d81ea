/*
 * Simulates a computer on which the user and Jarn press keys, the pointer moves and apps come
 * forward, and checks what watchUntouched reports when the answer arrives. The watch starts on an
 * untouched desk; each case then lets time pass, applies its change and asks once. Times in the
 * table are milliseconds after the start.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { watchUntouched } from './untouched.ts'
import { createUserIdle } from './user-idle.ts'

afterEach(() => void vi.useRealTimers())

it.each([
  ['nobody has used the computer', {}, 10_000, true],
  ['the answer came at once', {}, 300, true],
  ['the answer came between two seconds', {}, 2950, true],
  ['the user has clicked just before the answer', { userAt: 1200 }, 2000, false],
  ['the user has clicked within the second that the system leaves open', { userAt: 1200 }, 1400, true],
  ['the user has clicked, and the input tap tells when', { userAt: 1200, hasTap: true }, 1400, false],
  ['the input tap tells of no later key', { hasTap: true }, 300, true],
  ['the user has pressed a key', { userAt: 8000 }, 10_000, false],
  ['the user has moved the pointer', { movedAt: 9900 }, 10_000, true],
  [
    'the user has typed right after the ask, and moved the pointer',
    { userAt: 900, movedAt: 9900 },
    10_000,
    true,
  ],
  ['the user has typed, and then moved the pointer', { userAt: 8000, movedAt: 9900 }, 10_000, false],
  [
    'Jarn has pressed a key, and the user has moved the pointer',
    { jarnAt: 8000, movedAt: 9900 },
    10_000,
    false,
  ],
  [
    'the user has moved the pointer, on a system that tells only that',
    { movedAt: 9900, tells: false },
    10_000,
    false,
  ],
  ['Jarn has pressed a key', { jarnAt: 8000 }, 10_000, false],
  ['another app came forward', { front: 'Notes' }, 10_000, false],
  ['the front app is unknown', { front: undefined }, 10_000, false],
])('returns whether the computer is untouched: %s', async (_what, change, answeredAt, expected) => {
  vi.useFakeTimers({ now: 5_000_000 })
  const start = Date.now()
  // The key that sent the ask is released a moment later.
  const desk = {
    userAt: 100,
    movedAt: 0,
    jarnAt: -5000,
    hasTap: false,
    tells: true,
    front: 'Chat' as string | undefined,
  }
  const pressedAt = () => Math.max(desk.userAt, desk.jarnAt)
  const lastSynthInputAt = () => start + desk.jarnAt
  const isUntouched = watchUntouched({
    lastActAt: lastSynthInputAt,
    userIdle: createUserIdle({
      tap: () => ({ inputAvailable: desk.hasTap, lastInputAt: start + desk.userAt }),
      // Whole seconds since any input, pointer included. A click at 1200 gives 0 at 1400, just as
      // the ask's own key at 100 does at 300, so this reading can't tell them apart.
      systemIdleSeconds: () => Math.floor((Date.now() - start - Math.max(pressedAt(), desk.movedAt)) / 1000),
      lastSynthInputAt,
    }),
    // Leaves the pointer out, unlike the reading above; undefined stands for a system that can't
    // tell presses from movement.
    pressIdle: async () => (desk.tells ? Date.now() - start - pressedAt() : undefined),
    async userFrontApp() {
      if (!desk.front) throw new Error('no front')
      return { name: desk.front }
    },
  })
  // The change is applied after the time has passed, so what the watch reads at its start comes
  // from the defaults and never from a later event.
  vi.advanceTimersByTime(answeredAt)
  Object.assign(desk, change)
  // It waits for no timer: the next words would be in the user's app.
  expect(await isUntouched()).toBe(expected)
})
