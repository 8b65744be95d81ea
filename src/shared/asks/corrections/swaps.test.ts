import { expect, test } from 'vitest'
import { roleSwap } from './role-swap.ts'
import { soundAlikeSwap } from './sound-alike.ts'

test.each([
  ['move it to Downloads and close it.', 'to Desktop', 'move it to Desktop and close it'],
  ['open the docs', 'in Safari', 'open the docs in Safari'],
  ['wait twenty five minutes then stop', '2 hours', 'wait 2 hours then stop'],
  ['open the docs', '5', null],
  ['delete the red files', 'the red ones', null],
  ['delete the files in Downloads', 'the blue ones', null],
  ['open the red folder in Finder', 'spreadsheet', 'open the red spreadsheet in Finder'],
  ['pay the invoice', '$& bill', 'pay the $& bill'],
  ['open the red folder', 'close it', null],
  ['open the red folder', 'thanks', null],
])('roleSwap(%j, %j) is %j', (ask, correction, swapped) => {
  expect(roleSwap(ask, correction)).toBe(swapped)
})

test.each([
  ['open super base and log in', 'Supabase', 'open Supabase and log in'],
  ['ask cloud about it', 'the Claude.', 'ask Claude about it'],
  ['open Git Hub', 'GitHub', null],
  ['open Notes', 'Figma', null],
])('soundAlikeSwap(%j, %j) is %j', (ask, meant, swapped) => {
  expect(soundAlikeSwap(ask, meant)).toBe(swapped)
})
