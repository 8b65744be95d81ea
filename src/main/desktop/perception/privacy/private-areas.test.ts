/*
 * Checks which parts of private windows stay visible, given window lists from front to back.
 */
import { expect, it } from 'vitest'
import type { DesktopWindow } from '../../../../shared/ipc/windows.ts'
import { privateAreas } from './private-areas.ts'

const WHOLE = { x: 100, y: 100, w: 400, h: 300 }
const VAULT = { app: '1Password' }
/**
 * Used as the callback of `map`, so `z` is the place in the list and 0 is the front.
 */
const windowAt = (fields: Partial<DesktopWindow>, z: number) =>
  ({ app: 'Notes', title: '', onScreen: true, z, ...WHOLE, ...fields }) as DesktopWindow

// In the fourth case the front window covers x 200 to 600 and y 150 to 450. Of the vault that
// leaves a strip 50 high on top and one 100 wide at the left.
it.each<[string, Partial<DesktopWindow>[], object[]]>([
  ['a password manager beside the front window', [{ x: 600 }, VAULT], [WHOLE]],
  ['a password manager that only its executable names', [{ app: 'Tresor', exe: 'KeePassXC.exe' }], [WHOLE]],
  ['a private window', [{ app: 'Firefox', title: 'Tides — Private Browsing' }], [WHOLE]],
  [
    'the part that the front window leaves free',
    [{ x: 200, y: 150 }, VAULT],
    [
      { x: 100, y: 100, w: 400, h: 50 },
      { x: 100, y: 150, w: 100, h: 250 },
    ],
  ],
  ['what shows through a transparent overlay', [{ overlay: true }, VAULT], [WHOLE]],
  ['nothing of a covered or minimised one', [{ ...VAULT, onScreen: false }, {}, VAULT], []],
])('finds %s', (_name, frontToBack, areas) => {
  expect(privateAreas(frontToBack.map(windowAt))).toEqual(areas)
})
