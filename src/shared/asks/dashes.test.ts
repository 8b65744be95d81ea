/*
 * Ranges such as 10–20 and A–Z keep their dash, other dashes become commas or vanish, and dashless
 * text stays untouched.
 */
import { expect, test } from 'vitest'
import { stripEmDashes } from './dashes.ts'

test.each([
  ['Pages 10 — 20 and A–Z', 'Pages 10–20 and A–Z'],
  [' It works — mostly – yes. ', 'It works, mostly, yes.'],
  ['Done — . Wait: — now', 'Done. Wait: now'],
  ['— one —\n― two', 'one\ntwo'],
  ['  no  dash ', '  no  dash '],
])('stripEmDashes(%j) is %j', (text, stripped) => {
  expect(stripEmDashes(text)).toBe(stripped)
})
