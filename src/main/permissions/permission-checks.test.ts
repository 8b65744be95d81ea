import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { PANE_URL } from './permission-panes.ts'
import { startFakeSystem } from './system.testing.ts'

let warn: ReturnType<typeof vi.spyOn>
beforeEach(() => {
  vi.useFakeTimers()
  warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

test('prompts once without Accessibility, and opens its settings at most every 30 seconds', async () => {
  const { checkAccessibility, computer, asked, opened, showMessage, relaunchJarn } = startFakeSystem()
  expect(checkAccessibility('click')).toBe(true)
  computer.own.accessibility = false
  showMessage.mockResolvedValueOnce(0)
  for (const seconds of [0, 30, 1]) {
    vi.advanceTimersByTime(seconds * 1000)
    expect(checkAccessibility('click')).toBe(false)
  }
  await vi.advanceTimersByTimeAsync(0)
  expect(asked).toEqual(['accessibility'])
  expect(opened).toEqual([PANE_URL.ax, PANE_URL.ax])
  expect(showMessage).toHaveBeenCalledOnce()
  expect(relaunchJarn.mock.calls).toEqual([['accessibility']])
  expect(warn).toHaveBeenCalledWith(
    '[jarn-desktop] ACCESSIBILITY not granted (click) — clicks/keystrokes blocked until granted',
  )
})

test('does not open the settings when the user postpones the restart', async () => {
  const { checkAccessibility, computer, relaunchJarn } = startFakeSystem()
  computer.own.accessibility = false
  checkAccessibility('type')
  await vi.advanceTimersByTimeAsync(0)
  expect(relaunchJarn).not.toHaveBeenCalled()
})

test.each([
  ['granted', true, []],
  ['not-determined', false, []],
  ['denied', false, [PANE_URL.screen]],
  ['restricted', false, [PANE_URL.screen]],
])('a screen that is %s', (status, allowed, settings) => {
  const { checkScreenAccess, computer, opened } = startFakeSystem()
  computer.own.screen = status
  expect([checkScreenAccess('look'), checkScreenAccess('look')]).toEqual([allowed, allowed])
  expect(opened).toEqual(settings)
  expect(warn).toHaveBeenCalledTimes(allowed ? 0 : 2)
})

test('shows nothing during setup or where there is nothing to grant', () => {
  const setup = startFakeSystem()
  setup.computer.onboarding = true
  for (const { computer, ...fake } of [setup, startFakeSystem({ system: 'win32' })]) {
    computer.own = { microphone: 'denied', screen: 'denied', accessibility: false }
    expect([fake.checkAccessibility('click'), fake.checkScreenAccess('look')]).toEqual([false, false])
    expect([...fake.asked, ...fake.opened, ...fake.showMessage.mock.calls]).toEqual([])
  }
})
