/*
 * Checks how addresses are reduced in speech and in choices, and how long choices get short labels
 * that stay distinct.
 */
import { expect, it } from 'vitest'
import { choiceOptions, speakableUrls } from './web-addresses.ts'

it('reduces web addresses in spoken lines and in choices', () => {
  expect(speakableUrls('Post to https://www.example.com/a/?id=7#x.')).toBe('Post to example.com/a.')
  // Both addresses reduce to the same label apart from case, so the first option wins. The number
  // and the blank are skipped.
  expect([...choiceOptions(['Open www.example.com/x', 'open example.com', 7, ' '])]).toEqual([
    ['Open example.com', 'Open www.example.com/x'],
  ])
})

it('shortens long choices, but keeps two that begin alike apart', () => {
  const reply = 'Reply to the email from Sam about the'
  const options = [`${reply} budget`, `${reply} trip`, 'Open the newest of the emails from Sam in Mail']
  expect([...choiceOptions(options).keys()]).toEqual([
    `${reply} budget`,
    `${reply} trip`,
    'Open the newest of the emails from…',
  ])
})
