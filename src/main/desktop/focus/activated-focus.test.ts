/*
 * Tests the wait for an activated app with prepared readings and a clock that the test moves
 * itself, so no real time passes.
 */
import { expect, test } from 'vitest'
import { waitForActivatedFocus } from './activated-focus.ts'

const NOTES = { name: 'Notes', bundle: '' }
const CHAT = { name: 'Chat', bundle: '' }
const FILES = { name: 'Files', bundle: '' }
const WINDOW = { pid: 8, windowId: 1 }

test.each([
  ['comes with its window', [NOTES, CHAT, CHAT], { front: CHAT, owner: WINDOW }],
  ['never comes', [NOTES], { front: NOTES, owner: null, reason: 'timeout' }],
  ['is overtaken by another one', [NOTES, FILES], { front: FILES, owner: null, reason: 'changed' }],
  ['loses the front again', [CHAT, NOTES], { front: NOTES, owner: null, reason: 'changed' }],
])('an app that was activated %s', async (_, fronts, result) => {
  let now = 0
  let looks = 0
  const waited = waitForActivatedFocus({
    source: NOTES,
    matchesTarget: ({ name }) => name === 'Chat',
    // The last front repeats when the list runs out. A window exists from the third reading on, so
    // in the first case Chat is seen once without a window and the wait has to go on.
    read: async () => ({
      front: fronts[Math.min(looks, fronts.length - 1)]!,
      owner: ++looks > 2 ? WINDOW : null,
    }),
    // Forty attempts have 39 pauses between them, which makes 2925 ms, so the app that never comes
    // runs out of attempts just before the 3000 ms are over.
    pause: async () => {
      now += 75
    },
    now: () => now,
  })
  expect(await waited).toEqual(result)
  expect(now).toBeLessThanOrEqual(3000)
})

test('waits on for an app after the computer stood still', async () => {
  const readings = [NOTES, CHAT].map((front) => ({ front, owner: WINDOW }))
  let now = 0
  const waited = waitForActivatedFocus({
    source: NOTES,
    matchesTarget: ({ name }) => name === 'Chat',
    async read() {
      // Each reading moves the clock on by a minute, far beyond the timeout. The second reading is
      // still made only if such a jump isn't counted as time spent waiting.
      now += 60_000
      return readings.shift()!
    },
    pause: async () => {},
    now: () => now,
  })
  expect(await waited).toEqual({ front: CHAT, owner: WINDOW })
})
