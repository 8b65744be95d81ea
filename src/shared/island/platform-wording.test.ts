/*
 * Checks that Mac wording is adapted for Windows and comes back unchanged on a Mac.
 */
import { expect, it } from 'vitest'
import { localizeMachineCopy, localizeOwnLine } from './platform-wording.ts'

// "this Mac" and "other Macs" change, but product names such as "Mac mini" and the bare "a Mac"
// stay.
it.each([
  ['Delete this session from this Mac?', 'Delete this session from this PC?'],
  ['Your other Macs are asleep', 'Your other PCs are asleep'],
  ['your Mac mini and your Mac Studio', 'your Mac mini and your Mac Studio'],
  ['this Machine is a Mac', 'this Machine is a Mac'],
])('rewords "%s" on Windows only', (line, onWindows) => {
  expect(localizeOwnLine(line, 'win32')).toBe(onWindows)
  expect(localizeOwnLine(line, 'darwin')).toBe(line)
})

it('rewords the system, the machine, the notch and dashes on Windows only', () => {
  // The dash and the space before it become a comma, and "Notch" keeps its capital as "Island".
  const copy = 'Notch — macOS shows the notch on Macs'
  expect(localizeMachineCopy(copy, 'win32')).toBe('Island, Windows shows the island on PCs')
  expect(localizeMachineCopy(copy, 'darwin')).toBe(copy)
})
