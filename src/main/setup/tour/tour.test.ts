import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { AppWindow } from '../../../platform/windows.ts'
import type { TourTarget } from '../../../shared/setup/tour.ts'
import { createConnectionsStop } from './connections-stop.ts'
import { walkThrough } from './walkthrough.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

async function walk(isShown: (target: TourTarget) => boolean) {
  const visits: (TourTarget | null)[] = []
  const done = walkThrough({
    clearScreen() {},
    async tourTo(target) {
      visits.push(target)
      return target !== null && isShown(target)
    },
  })
  await vi.runAllTimersAsync()
  await done
  return visits
}

it('looks twice for a control that is missing, and leaves out what lies behind it', async () => {
  expect(await walk((target) => target !== 'skills')).toEqual([
    'input',
    'live',
    'skills',
    'skills',
    'workspaces',
    'connections',
    'history',
    'profile',
    null,
  ])
  expect(await walk(() => false)).toEqual(['input', 'input', null])
})

it.each([
  ['closes the Connections window that it opened', false],
  ['leaves a Connections window open that the user had opened', true],
])('%s', (_name, wasOpen) => {
  const onTop = vi.fn()
  const window = { setAlwaysOnTop: onTop, moveToTop() {}, isDestroyed: () => false } as unknown as AppWindow
  const closed = vi.fn()
  const stop = createConnectionsStop({
    getStageWindow: () => ({ on() {} }) as unknown as AppWindow,
    revealConnectionsWindow: () => (wasOpen ? window : null),
    openConnectionsWindow: () => window,
    closeConnectionsWindow: closed,
  })
  stop.enter()
  stop.enter()
  expect(onTop.mock.calls).toEqual([[true, 'screen-saver', 3]])
  stop.leave()
  stop.leave()
  expect(closed).toHaveBeenCalledTimes(wasOpen ? 0 : 1)
  expect(onTop).toHaveBeenCalledTimes(wasOpen ? 2 : 1)
})
