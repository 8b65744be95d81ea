/*
 * Checks that the front window is chosen by its depth, after windows that cannot be the user's are
 * dropped.
 */
import { expect, test } from 'vitest'
import { frontWindowPid } from './front-window.ts'
import { windowRows } from './windows.testing.ts'

test('finds the process whose window the user has in front, below those of Jarn and the system', async () => {
  const windows = windowRows(
    { pid: 1, app: 'Jarn' },
    { pid: 2, app: 'Dock', bundle: 'com.apple.dock' },
    { pid: 3, overlay: true },
    { pid: 4, onScreen: false },
    { pid: 5, display: 9 },
    { pid: 6 },
    { pid: 7 },
  )
  // The list is passed in reverse, so process 7 comes before 6. The expected 6 is found only if
  // `z` decides, not the list's order.
  const deps = {
    listWindows: async () => ({ ok: true, windows: windows.toReversed(), caps: {} as never }),
    withoutDeskWindows: (rows: readonly (typeof windows)[0][]) => rows.filter(({ display }) => display !== 9),
    isJarnApp: (name: string) => name === 'Jarn',
  }
  expect(await frontWindowPid(deps)).toBe(6)
  expect(await frontWindowPid({ ...deps, withoutDeskWindows: () => [] })).toBeNull()
})
