/*
 * Checks that only the death of the audio service alerts the windows, and that one failing window
 * or a failing invalidation stops nothing.
 */
import { expect, test, vi } from 'vitest'
import { onChildProcessGoneForAudio } from './audio-service.ts'

test('notifies every live window when the audio service dies, and ignores other processes', () => {
  const window = (destroyed: boolean, send = vi.fn()) => ({
    isDestroyed: () => destroyed,
    page: { isDestroyed: () => false, send },
  })
  const broken = vi.fn(() => {
    throw new Error('gone')
  })
  // The destroyed window is skipped and the throwing one isn't counted, which leaves 2. The last
  // window comes after the throwing one to show that the loop goes on.
  const windows = [window(false), window(true), window(false, broken), window(false)]
  const log = vi.fn()
  const deps = {
    windows: () => windows,
    log,
    invalidateOutput: vi.fn(() => {
      throw new Error('nothing known')
    }),
  }

  // It differs from the audio service only by serviceName, which alone decides.
  const other = {
    type: 'Utility',
    serviceName: 'network.mojom.NetworkService',
    reason: 'crashed',
    exitCode: 1,
  }
  expect(onChildProcessGoneForAudio(other, deps)).toBe(0)
  expect(deps.invalidateOutput).not.toHaveBeenCalled()

  expect(onChildProcessGoneForAudio({ ...other, serviceName: 'audio.mojom.AudioService' }, deps)).toBe(2)
  expect(log.mock.calls).toEqual([
    ['[jarn-audio] the audio service died (crashed); told 2 window(s) to reopen their devices'],
  ])
  expect(windows[3]?.page.send.mock.calls).toEqual([['jarn:domain:voice', { ev: 'audio:serviceGone' }]])
})
