/*
 * Runs the screenshot function against fake windows and handles, and checks both what it pictures
 * and how it refuses. `take` builds a new function for every call, and a case may replace single
 * dependencies. The fake captures return one byte that names their source, 0 for the display and
 * otherwise the window id, so a wrong choice of window shows up as a wrong byte.
 */
import { expect, it } from 'vitest'
import type { Refusal } from './refusal.ts'
import { createTakeScreenshot, type TakeScreenshotDeps } from './take-screenshot.ts'

const HANDLES = new Map([
  ['w1', { kind: 'window', windowId: 1 }],
  ['t1', { kind: 'tab' }],
])
/**
 * A lower `z` lies nearer the front. "notes" has to give id 2 (z 1), although id 1 (z 3) comes
 * first in the list.
 */
const WINDOWS = [
  { id: 1, z: 3, app: 'Notes', title: 'Old list' },
  { id: 2, z: 1, app: 'Notes', title: 'Shopping' },
  { id: 3, z: 0, app: 'Calculator', title: '' },
  { id: 4, z: 2, app: 'Bitwarden', title: '' },
  { id: 5, z: 4, app: 'Firefox', title: 'Private Browsing' },
]

const take = (target: string, overrides: Partial<TakeScreenshotDeps> = {}) =>
  createTakeScreenshot({
    screenCaptureAllowed: () => true,
    screenRecordingGranted: () => true,
    listWindows: async () => ({ windows: WINDOWS }),
    handles: HANDLES,
    userFront: async () => ({ app: 'Calculator', windowId: 3 }),
    captureDisplayPng: async () => Uint8Array.of(0),
    captureWindowPng: async (id) => Uint8Array.of(id),
    ...overrides,
  } as TakeScreenshotDeps)(target)

it.each([
  ['Desktop', 0, 'the screen'],
  ['front', 3, 'the Calculator window'],
  ['notes', 2, 'the Notes window "Shopping"'],
  ['w1', 1, 'the Notes window "Old list"'],
])('pictures %s', async (target, id, of) => {
  expect(await take(target)).toEqual({ png: Uint8Array.of(id), of })
})

it.each<[string, string, Partial<TakeScreenshotDeps>?]>([
  ['t1', 'not_a_window'],
  ['Mail', 'no_window'],
  ['Bitwarden', 'private_window'],
  ['Firefox', 'private_window'],
  ['screen', 'capture_off', { screenCaptureAllowed: () => false }],
  ['screen', 'no_screen_permission', { screenRecordingGranted: () => false }],
])('refuses %s with %s', async (target, error, overrides) => {
  // A call that wrongly resolves passes its picture through here, which has no `error`, so the
  // match still fails.
  expect(await take(target, overrides).catch(({ receipt }: Refusal) => receipt)).toMatchObject({ error })
})
