import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { forceFirstPaintOnWin32, prerenderHiddenWindow } from './first-paint.ts'

beforeEach(() => {
  vi.useFakeTimers()
  for (const method of ['log', 'warn'] as const) vi.spyOn(console, method).mockReturnValue()
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

/** A window whose page has content after some probes; the first one fails. */
function fakeWindow(probesUntilContent: number) {
  const listeners = new Map<string, () => void>()
  let probes = 0
  const capture = vi.fn(async () => new Uint8Array())
  return {
    window: {
      isDestroyed: () => false,
      isVisible: () => false,
      on: (event: string, listener: () => void) => {
        listeners.set(event, listener)
        return () => {}
      },
      page: {
        isDestroyed: () => false,
        capture,
        async run() {
          probes += 1
          if (probes === 1) throw new Error('no document yet')
          return probes >= probesUntilContent
        },
      },
    },
    capture,
    emit: (event: string) => listeners.get(event)?.(),
    probes: () => probes,
  }
}

test('paints a hidden page once it has content', async () => {
  const { window, capture } = fakeWindow(4)
  const painted = prerenderHiddenWindow(window, 'notch')
  await vi.runAllTimersAsync()
  expect(await painted).toBe(150)
  expect(capture).toHaveBeenCalledOnce()

  const shown = fakeWindow(4)
  shown.window.isVisible = () => true
  expect(await prerenderHiddenWindow(shown.window, 'notch')).toBeNull()
  expect(shown.capture).not.toHaveBeenCalled()
})

test('forces the first paint only on Windows, and only until the window is ready', async () => {
  const mac = fakeWindow(2)
  await forceFirstPaintOnWin32(mac.window, 'onboarding', 'darwin')
  expect(mac.probes()).toBe(0)

  const ready = fakeWindow(10)
  const nudged = forceFirstPaintOnWin32(ready.window, 'onboarding', 'win32')
  await vi.advanceTimersByTimeAsync(100)
  ready.emit('ready-to-show')
  await vi.runAllTimersAsync()
  await nudged
  expect(ready.capture).not.toHaveBeenCalled()
  expect(console.warn).not.toHaveBeenCalled()

  const empty = fakeWindow(Number.POSITIVE_INFINITY)
  const given = forceFirstPaintOnWin32(empty.window, 'update-banner', 'win32')
  await vi.runAllTimersAsync()
  await given
  expect(console.warn).toHaveBeenCalledWith(
    '[jarn-desktop] first-paint: update-banner never mounted any content — leaving it to its reveal deadline',
  )
})
