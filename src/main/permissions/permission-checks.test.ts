/*
 * Runs the permission checks on a fake system and reads back what they left behind: the questions
 * put to the system, the settings panes opened, the card on the island and the warnings logged.
 * Each test changes the fake's statuses before the call it judges. The hooks install fake timers
 * and a silent `console.warn` spy for each test and undo both afterwards, so warning counts start
 * at zero.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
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

test('asks for Accessibility on the card of the island, and once through the system', () => {
  const { checkAccessibility, computer, asked, opened, island } = startFakeSystem()
  // Passing with the fake's starting state shows that the refusals below come from the two
  // statuses changed next.
  expect(checkAccessibility('click')).toBe(true)
  Object.assign(computer, { countedApp: 'Terminal' })
  computer.own.accessibility = false
  computer.native!.ax = 'denied'
  // The second refusal renews the card but must not ask the system again, so `asked` holds one
  // entry after two calls.
  for (let act = 0; act < 2; act++) expect(checkAccessibility('click')).toBe(false)
  expect(island.permission).toMatchObject({
    missing: [{ id: 'ax' }],
    reason:
      'Jarn needs Accessibility to click and type for you. Turn Terminal on in Privacy & Security, Accessibility.',
    relaunchFor: 'ax',
  })
  expect([asked, opened]).toEqual([['accessibility'], []])
  expect(warn).toHaveBeenCalledWith(
    '[jarn-desktop] ACCESSIBILITY not granted (click) — clicks/keystrokes blocked until granted',
  )
})

test.each([
  ['granted', true],
  ['not-determined', false],
  ['denied', false],
])('a screen that is %s', (status, allowed) => {
  const { checkScreenAccess, computer, opened } = startFakeSystem()
  computer.own.screen = status
  expect(checkScreenAccess('look')).toBe(allowed)
  expect(opened).toEqual([])
  expect(warn).toHaveBeenCalledTimes(allowed ? 0 : 1)
})

test('shows nothing during setup or where there is nothing to grant', () => {
  const setup = startFakeSystem()
  setup.computer.onboarding = true
  // Onboarding stops the first fake and the platform stops the second; both must still refuse the
  // action.
  for (const { computer, ...fake } of [setup, startFakeSystem({ system: 'win32' })]) {
    computer.own = { microphone: 'denied', screen: 'denied', accessibility: false }
    expect([fake.checkAccessibility('click'), fake.checkScreenAccess('look')]).toEqual([false, false])
    expect([...fake.asked, ...fake.opened]).toEqual([])
  }
})
