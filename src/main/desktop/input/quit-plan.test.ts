/*
 * Checks which action replaces a blocked Cmd+Q, given the wording of the request and who opened
 * the front window. The plan is to quit the application, to close its window with Cmd+W, or
 * undefined, which leaves the chord refused. The last test covers how the front window is
 * recognised as the run's own.
 */
import { expect, test } from 'vitest'
import { blockedChordPlan, frontWindowOpenedByRun } from './quit-plan.ts'

const safari = { name: 'Safari', bundle: 'com.apple.Safari' }
const quits = { kind: 'quit-app', app: 'Safari', bundle: 'com.apple.Safari' }
const closes = { kind: 'remap', combo: 'cmd+w' }

// Undefined covers requests that mention quitting but not for Safari, such as 'quit Slack'.
// Requests with "close" alone can still end in `closes`, because just the whole words "quit" and
// "exit" rule that out; "exiting" doesn't.
test.each([
  ['Quit Safari, please', quits],
  ['open the news, then quit the Safari app completely and tell me', quits],
  ['Please quit it.', quits],
  ['quit Notes, Mail and Safari', quits],
  ['close all my apps', quits],
  ['quit all apps except Safari', undefined],
  ['close all apps, but keep Safari open', closes],
  ['close all apps on the second screen', closes],
  ['close the tabs in Notes and Safari', closes],
  ['quit Slack, then open Notes and Safari', undefined],
  ['Don’t quit Safari', undefined],
  ['read this page without closing anything, then close safari', quits],
  ['quit Slack', undefined],
  ['I don’t want to quit Safari', undefined],
  ['quit Safari Technology Preview', undefined],
  ['go on without exit codes', undefined],
  ['show me how to make exiting posters', closes],
  ['look up the weather', closes],
])('"%s" with the run’s own window in front', (ask, plan) => {
  const context = { ask, front: safari, runOpenedFrontWindow: true }
  expect(blockedChordPlan('Cmd+Q', context)).toEqual(plan)
  expect(blockedChordPlan('cmd+h', context)).toBeUndefined()
  const notOurs = { ...context, runOpenedFrontWindow: false }
  // Closing a window is allowed only if the run opened it. The other plans depend on the wording
  // alone and stay the same.
  expect(blockedChordPlan('cmd+q', notOurs)).toEqual(plan === closes ? undefined : plan)
})

// Users shorten or extend names, so the match goes through aliases, while the plan keeps the
// application's own name.
test.each([
  ['Google Chrome', 'quit Chrome'],
  ['zoom.us', 'close Zoom, please'],
  ['Code', 'exit VS Code'],
])('quits %s when the ask is "%s"', (name, ask) => {
  const front = { name, bundle: '' }
  const plan = blockedChordPlan('cmd+q', { ask, front, runOpenedFrontWindow: false })
  expect(plan).toEqual({ kind: 'quit-app', app: name, bundle: '' })
})

test('detects whether the run opened the front window', () => {
  const of = (id: number, z: number, more = {}) => ({ id, z, app: 'Safari', bundle: safari.bundle, ...more })
  // Windows 1 and 2 were there at the start, so 7 and 9 are new. The lowest `z` is in front.
  const start = new Set([1, 2])
  const opened = (...windows: ReturnType<typeof of>[]) => frontWindowOpenedByRun(windows, safari, start)
  expect(opened(of(1, 3), of(7, 1))).toBe(true)
  expect(opened(of(7, 3), of(1, 1))).toBe(false)
  // A window off the screen is skipped despite its lower `z`, which leaves the old window 2 in
  // front.
  expect(opened(of(7, 1, { onScreen: false }), of(2, 3))).toBe(false)
  expect(opened(of(9, 0, { app: 'Notes', bundle: 'com.apple.Notes' }), of(2, 3))).toBe(false)
  // An id of 0 is unknown, so it can't count as new.
  expect(opened(of(0, 1))).toBe(false)
  // Without any ids from the start there is nothing to compare with, and the answer is false even
  // for window 7.
  expect(frontWindowOpenedByRun([of(7, 1)], safari, new Set())).toBe(false)
})
