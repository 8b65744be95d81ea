/*
 * Checks how personaReply cleans and shortens raw answers, with one case for each rule.
 */
import { expect, it } from 'vitest'
import { personaReply } from './persona-reply.ts'

/**
 * This has 303 characters and no full stop, so it must be cut. The first 220 are 44 times "word "
 * and the last blank is at index 219, which leaves 44 whole words.
 */
const LONG = `${'word '.repeat(60)}end`

it.each([
  { name: 'keeps two sentences', raw: 'One. Two. Three.', reply: 'One. Two.' },
  {
    name: 'keeps a version number whole',
    raw: 'Use version 2.5 of it. It is newer.',
    reply: 'Use version 2.5 of it. It is newer.',
  },
  { name: 'names the keys', raw: 'Press fn + ctrl!', reply: 'Press function and control.' },
  {
    name: 'drops the opener, markup and addresses',
    raw: 'Great question! **Yes** – see https://example.com/a?b',
    reply: 'Yes, see',
  },
  { name: 'cuts a long sentence at a blank', raw: LONG, reply: `W${'word '.repeat(44).slice(1, -1)}.` },
  { name: 'returns nothing for a code block alone', raw: '```\nls\n```', reply: '' },
])('$name', ({ raw, reply }) => {
  expect(personaReply(raw)).toBe(reply)
})
