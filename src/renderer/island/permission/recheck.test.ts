/*
 * Checks how permissionRecheck sorts a reported state into granted, waiting or error and words it,
 * and that a check without an answer ends in an error. Stub checks stand in for the bridge.
 */
import { afterEach, expect, it, vi } from 'vitest'
import type { PermissionState } from '../../../shared/ipc/permissions.ts'
import { permissionRecheck } from './recheck.ts'

const screen = { id: 'screen', name: 'Screen Recording' } as const
const mic = { id: 'mic', name: 'Microphone' } as const

// Goes back to real timers even after a failed test, so that the fake clock does not reach the
// next one.
afterEach(() => vi.useRealTimers())

// Each row is judged with both the screen and the microphone required. In the second, the unknown
// microphone outweighs the denied screen, and the message names the microphone alone.
it.each<[Partial<PermissionState>, string, string]>([
  [{ screenRecording: 'granted', microphone: 'granted' }, 'granted', 'Access is enabled.'],
  [{ screenRecording: 'denied', microphone: 'unknown' }, 'error', 'Couldn’t confirm Microphone.'],
  [
    { screenRecording: 'denied', microphone: 'denied' },
    'waiting',
    'reports Screen Recording and Microphone unavailable',
  ],
  [{ screenCaptureError: 'Capture failed.', microphone: 'granted' }, 'error', 'Capture failed.'],
])('words the state %j', async (state, status, words) => {
  expect(await permissionRecheck(async () => state, [screen, mic])).toEqual({
    status,
    message: expect.stringContaining(words),
  })
})

it('ignores a capture error when the screen is not required', async () => {
  const check = async () => ({ screenCaptureError: 'Capture failed.', microphone: 'granted' }) as const
  expect(await permissionRecheck(check, [mic])).toMatchObject({ status: 'granted' })
})

it('gives up on a check that hangs', async () => {
  // Must come before the call, which starts its timer at once and would otherwise take the real
  // clock.
  vi.useFakeTimers()
  const feedback = permissionRecheck(() => new Promise(() => {}), [mic])
  // Matches the time limit in recheck.ts. With a longer limit there, the await below would hang.
  await vi.advanceTimersByTimeAsync(8000)
  expect(await feedback).toEqual({ status: 'error', message: 'Couldn’t check permissions. Try again.' })
})
