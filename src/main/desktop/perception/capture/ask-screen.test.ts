/*
 * Checks which window reads captureAskScreen passes on to the timeline, with every dependency
 * faked and no picture taken.
 */
import { setImmediate as nextTurn } from 'node:timers/promises'
import { expect, it, vi } from 'vitest'
import { captureAskScreen } from './ask-screen.ts'

// In the third case neither title nor address reveals the sensitive page, so the refusal alone
// must stop it. In the fourth the title shows it, so the store is called and can note it.
it.each([
  ['a window of the front app', { app: 'Safari' }, 1],
  ['a window of another app that lies on top', { app: 'Banking' }, 0],
  ['a sign-in page whose address only the rows gave', { app: 'Safari', refusal: 'sensitive' }, 0],
  [
    'a private window, for the store to note',
    { app: 'Safari', window: 'Incognito', refusal: 'sensitive' },
    1,
  ],
])('decides whether the timeline gets %s', async (_name, read, calls) => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  const record = vi.fn(async () => undefined)
  await captureAskScreen({
    captureContextFrame: async () => null,
    captureAskFallbackFrame: async () => null,
    userFrontApp: async () => ({ name: 'Safari', bundle: 'com.apple.Safari' }),
    browserUrl: async () => '',
    windowFacts: () => null,
    readUserWindow: async () => ({ window: 'Home', elements: [{ tag: 'text', label: 'Balance' }], ...read }),
    timeline: { enabled: () => true, record },
  })
  // The recording isn't awaited by captureAskScreen, so the test lets its pending promises run
  // before it counts calls.
  await nextTurn()
  expect(record).toHaveBeenCalledTimes(calls)
})
