/*
 * Checks through a table of messages that numbers are rounded and clamped, that unreadable values
 * fall back to 0 or false, and that unnamed or unknown properties stay out.
 */
import { expect, it } from 'vitest'
import { readNotchProperties } from './notch-properties.ts'

it.each([
  [
    { expression: 2.6, level: 2.6 },
    { expression: 3, level: 2.6 },
  ],
  [
    { expression: 9, lookX: -250 },
    { expression: 6, lookX: -100 },
  ],
  [
    { viseme: 'many', talking: 'yes' },
    { viseme: 0, talking: true },
  ],
  [
    { lookY: undefined, asleep: undefined, other: 1 },
    { lookY: 0, asleep: false },
  ],
])('reads %o as %o', (message, properties) => {
  expect(readNotchProperties(message)).toEqual(properties)
})
