/*
 * Tests counting visible windows and leaving full screen, against a fake helper with scripted
 * answers and a fake clock.
 */
import { expect, test } from 'vitest'
import { windowsForTests } from './windows.testing.ts'

// Names are compared without regard to case or outer blanks, and the result uses the trimmed name
// as asked. A blank name alone must not even ask the helper.
test('counts the visible windows of each application by the names that were asked', async () => {
  const rows = [{}, { app: 'notes ' }, { onScreen: false }, { pid: process.pid }, { app: 'Films' }]
  const { visibleWindowCounts, asked } = windowsForTests('darwin', rows)
  expect(await visibleWindowCounts([' '])).toEqual({})
  expect(asked).toEqual([])
  expect(await visibleWindowCounts([' NOTES ', 'Films', 'Mail'])).toEqual({ NOTES: 2, Films: 1, Mail: 0 })
})

// Process 7 answers at once for its two windows. The other one reports no windows at first, so it
// counts only when activation is allowed.
test('takes applications out of full screen, including one that shows its windows only when in front', async () => {
  let asks = 0
  const answers = {
    leavefullscreen: ([pid]: string[]) =>
      pid === '--pid=7'
        ? { ok: true, left: 2 }
        : asks++
          ? { ok: true, left: 1 }
          : { ok: false, error: 'no-windows' },
  }
  const { leaveFullscreen, asked, clock, settings } = windowsForTests('darwin', [{}, {}], answers)
  const names = ['notes', 'Films', 'Mail']
  expect(await leaveFullscreen(names, { activate: false })).toEqual({ left: 2, apps: ['notes'] })
  // Makes the second application refuse its first request again.
  asks = 0
  expect(await leaveFullscreen(names)).toEqual({ left: 3, apps: ['notes', 'Films'] })
  // The clock has moved, so the code paused between activating and asking again.
  expect(clock.now).toBeGreaterThan(0)

  // While live setup is active, nothing may be asked of the helper.
  asked.length = 0
  settings.setup = true
  expect(await leaveFullscreen(names)).toEqual({ left: 0, apps: [] })
  expect(asked).toEqual([])
})
