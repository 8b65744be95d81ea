/*
 * Builds small ioreg listings and checks which trigger the parser and the chooser arrive at
 * together, then checks the fallback between systems.
 */
import { expect, test } from 'vitest'
import { defaultPttTriggerFor, parseIoregKeyboards, pttTriggerForPlatform } from './triggers.ts'

const device = (...properties: string[]) =>
  `+-o Device  <class IOHIDDevice>\n  {\n    ${properties.join('\n    ')}\n  }\n`
const BUILT_IN = device('"VendorID" = 0', '"Built-In" = Yes')

// Each listing is appended to the built-in keyboard. The mouse has usage 2 and is dropped, so its
// foreign vendor id does not matter; the same vendor with usage 6 gives "both".
test.each([
  ['only the built-in keyboard', '', 'fn-control'],
  ['Apple’s vendor id', device('"VendorID" = 76', '"Product" = "Magic Keyboard"'), 'fn-control'],
  ['Apple’s name', device('"VendorID" = 9', '"Product" = "APPLE Keyboard"'), 'fn-control'],
  ['another maker’s mouse', device('"VendorID" = 1133', '"PrimaryUsage" = 2'), 'fn-control'],
  ['another maker’s keyboard', device('"VendorID" = 1133', '"PrimaryUsage" = 6'), 'both'],
])('chooses the first trigger for %s', (_name, listing, trigger) => {
  expect(defaultPttTriggerFor(parseIoregKeyboards(BUILT_IN + listing), 'darwin')).toBe(trigger)
})

test('replaces a trigger of the other system', () => {
  expect([pttTriggerForPlatform('both', 'win32'), pttTriggerForPlatform('ralt', 'darwin')]).toEqual([
    'rctrl',
    'fn-control',
  ])
})
