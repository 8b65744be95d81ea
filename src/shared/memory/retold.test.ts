/*
 * Checks `retellingOf` with one fact at a time: how much of it a text tells, from "all" through
 * "part" to null.
 */
import { expect, it } from 'vitest'
import { retellingOf } from './retold.ts'

// "My shoe size is 44" leaves three words, of which "all" takes two and the number. "Size" without
// 44 gives null.
it.each([
  ['My shoe size is 44', 'What size are my shoes? Size 44.', 'all'],
  ['My shoe size is 44', 'The Trail boots come in 44.', 'part'],
  ['My shoe size is 44', 'What size is this folder? 3 MB.', null],
  ["My wife's name is Anna", "What's my wife called? Anna.", 'all'],
  ["I'm allergic to peanuts", 'Find a recipe with peanut butter', 'part'],
  ['I am vegetarian', 'Here is a vegetarian curry.', 'all'],
  ['I prefer window seats', 'Which flights go to Rome?', null],
  ['I prefer window seats', 'Move the window to the left', null],
  ['My dentist is Dr. Lind', 'Email Dr. Weber', null],
  ['My favourite drink is tea', 'Here is a tea for you.', 'part'],
  ['My flight is tomorrow (2026-03-01) at 9', 'When is my flight? Tomorrow at 9.', 'all'],
])('of "%s", the text "%s" tells: %s', (fact, text, told) => {
  expect(retellingOf([fact])(text)).toBe(told)
})
