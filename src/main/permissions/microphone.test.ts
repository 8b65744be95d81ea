/*
 * Checks when the macOS microphone prompt may be raised, how refusals are logged, counted and
 * shown, and how a page's request is answered. The factories under test get their status, clock
 * and prompt from mocks and local variables, so a test changes a variable and calls again instead
 * of touching a real system. Prompts are deferred promises that the test settles itself, which
 * lets it inspect the time in which a prompt is still open.
 */
import { expect, test, vi } from 'vitest'
import type { Page } from '../../platform/pages.ts'
import { createMicrophonePrompt } from './microphone-prompt.ts'
import {
  createMediaPermissionRequestHandler,
  createMicDeniedNote,
  isOwnAppPage,
  microphoneAllowed,
} from './microphone-requests.ts'

/**
 * The status stays fixed even after the prompt is answered, so a second gesture that reached the
 * status check would raise another prompt.
 */
function setUp(status = 'not-determined', system: 'darwin' | 'win32' = 'darwin') {
  const answer = Promise.withResolvers<boolean>()
  const ask = vi.fn(() => answer.promise)
  const emitChange = vi.fn()
  const prompt = createMicrophonePrompt({ system, status: () => status, ask, emitChange })
  return { ...prompt, ask, answer, emitChange }
}

test('shares one prompt among gestures, and emits the answer once', async () => {
  const { askMicOnUserGesture, pendingMicPrompt, ask, answer, emitChange } = setUp()
  const first = askMicOnUserGesture('shortcut press')
  // `toBe` compares identity: the open promise is returned before the status is read, so both
  // gestures hold the same one.
  expect(askMicOnUserGesture('click to talk')).toBe(first)
  expect(pendingMicPrompt()).toBe(first)
  answer.resolve(true)
  expect(await first).toBe(true)
  expect(ask).toHaveBeenCalledOnce()
  expect(emitChange.mock.calls).toEqual([['mic', 'granted']])
  // Already null here, because the step that clears the open prompt is part of the promise that
  // was just awaited.
  expect(pendingMicPrompt()).toBeNull()
})

test('treats a failed prompt as a refusal and emits no change', async () => {
  const { askMicOnUserGesture, answer, emitChange } = setUp()
  const result = askMicOnUserGesture('shortcut press')
  // The rejection becomes `false` in a handler that skips `emitChange`, so callers never see an
  // error.
  answer.reject(new Error('no prompt'))
  expect(await result).toBe(false)
  expect(emitChange).not.toHaveBeenCalled()
})

test('does not prompt when the system has an answer or no prompt', () => {
  expect(setUp('granted').askMicOnUserGesture('press')).toBeNull()
  expect(setUp('denied').askMicOnUserGesture('press')).toBeNull()
  expect(setUp('not-determined', 'win32').askMicOnUserGesture('press')).toBeNull()
  expect(setUp().askMicOnUserGesture('press', { suppressed: true })).toBeNull()
})

test('logs and counts a refusal once for each status, and shows a card at most every 30 seconds', () => {
  let status = 'not-determined'
  // The time of the last card starts at 0, so the clock must start at 30,000 or later for the
  // first request to show a card.
  let now = 100_000
  const track = vi.fn()
  const surfaceCard = vi.fn()
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const note = createMicDeniedNote({
    system: 'darwin',
    packaged: true,
    status: () => status,
    track,
    surfaceCard,
    now: () => now,
  })
  // Logs a warning and shows a card at 100,000, but sends no event, because "not-determined" isn't
  // a refusal by the user.
  note('media', 'request')
  expect(track).not.toHaveBeenCalled()
  status = 'denied'
  note('media', 'request')
  // The new status was logged and counted at 100,000, but a card is due only 30,000 ms after the
  // last one; 29,999 is still too early.
  now += 29_999
  note('media', 'request')
  expect(surfaceCard).toHaveBeenCalledTimes(1)
  now += 1
  // The interval is now over, yet only "request" may show a card. This call must not use up the
  // turn either: the request after it, at the same time, gets the card.
  note('media', 'check')
  expect(surfaceCard).toHaveBeenCalledTimes(1)
  note('media', 'request')
  expect(surfaceCard).toHaveBeenCalledTimes(2)
  expect(warn).toHaveBeenCalledTimes(2)
  expect(track.mock.calls).toEqual([
    [
      'mic_permission_denied',
      { os_status: 'denied', permission: 'media', from: 'request', packaged: true, platform: 'darwin' },
    ],
  ])
  warn.mockRestore()
})

// Without a development server only the application's own page scheme counts. With one, origins
// are compared, so port 5174 fails against 5173, and text that doesn't parse has no origin to
// match.
test.each([
  ['jarn-app://pages/island.html#x', null, true],
  ['jarn-app://other/island.html', null, false],
  ['file:///Applications/Jarn.app/out/island.html', null, false],
  ['http://localhost:5173/island.html', 'http://localhost:5173', true],
  ['http://localhost:5174/island.html', 'http://localhost:5173', false],
  ['not an address', 'http://localhost:5173', false],
])('%s is a page of the application with the development server %s: %s', (url, dev, own) => {
  expect(isOwnAppPage(url, dev)).toBe(own)
})

test.each([
  ['darwin', 'granted', true],
  ['darwin', 'not-determined', false],
  ['win32', 'not-determined', true],
  ['win32', 'unknown', true],
  ['win32', 'denied', false],
  ['win32', 'restricted', false],
] as const)('on %s a microphone that is %s may be opened: %s', (system, status, allowed) => {
  expect(microphoneAllowed(system, status)).toBe(allowed)
})

// "no" and "fails" both end in a refusal, but only the failure is noted: its rejection turns into
// `undefined`, not the `false` of a user who has just declined.
test.each([
  // what the user says to the prompt, what the system allows then, whether a refusal is noted
  ['yes', true, false],
  ['no', false, false],
  ['fails', false, true],
  [null, false, true],
  [null, true, false],
])('a page that asks while the prompt says %s gets %s', async (says, allowed, noted) => {
  const prompt = Promise.withResolvers<boolean>()
  const noteDenied = vi.fn()
  const answer = vi.fn()
  // `allow` refuses until this is true, so a handler that decided before the prompt was answered
  // would fail the "yes" row.
  let settled = says === null
  const ask = createMediaPermissionRequestHandler({
    isMedia: () => true,
    owns: () => true,
    allow: () => settled && allowed,
    noteDenied,
    pendingMicPrompt: () => (says === null ? null : prompt.promise),
  })

  // Not awaited yet: the handler must be waiting on the prompt when the lines below settle it.
  const asked = ask({} as Page, 'media', answer)
  settled = true
  if (says === 'fails') prompt.reject(new Error('no prompt'))
  else prompt.resolve(says === 'yes')
  await asked
  expect(answer.mock.calls).toEqual([[allowed]])
  expect(noteDenied.mock.calls).toEqual(noted ? [['media', 'request']] : [])
})

test('denies a foreign page without showing anything', async () => {
  const noteDenied = vi.fn()
  const answer = vi.fn()
  const ask = createMediaPermissionRequestHandler({
    isMedia: (permission) => permission === 'media',
    owns: () => false,
    // Permission would be granted here, so the two refusals can only come from the ownership
    // check, which returns before anything is noted.
    allow: () => true,
    noteDenied,
    pendingMicPrompt: () => null,
  })
  await ask({} as Page, 'media', answer)
  await ask({} as Page, 'notifications', answer)
  expect(answer.mock.calls).toEqual([[false], [false]])
  expect(noteDenied).not.toHaveBeenCalled()
})
