import { expect, test } from 'vitest'
import { frontWindowPid } from './front-window.ts'

test('finds the process whose window the user has in front', async () => {
  const window = (pid: number, z: number, onScreen = true) => ({ pid, display: 1, z, onScreen })
  const deps = {
    listWindows: async () => ({ windows: [window(1, 3), window(2, 2), window(3, 0), window(4, 1, false)] }),
    withoutDeskWindows: <Window extends { pid: number }>(windows: readonly Window[]) =>
      windows.filter(({ pid }) => pid !== 3),
  }
  expect(await frontWindowPid(deps)).toBe(2)
  expect(await frontWindowPid({ ...deps, withoutDeskWindows: () => [] })).toBeNull()
})
