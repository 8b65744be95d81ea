/*
 * Checks which words of an assistant's turn are previewed, and which turns stay on show beside a
 * caption or an activity line.
 */
import { expect, it } from 'vitest'
import type { RealtimeTurn } from '../../../shared/island/records.ts'
import { realtimeTurnPreview, transcriptTurns } from './turns.ts'

const ask: RealtimeTurn = { role: 'user', text: 'Which one?' }
const reply: RealtimeTurn = { role: 'assistant', text: 'The red one. It is cheaper.' }

// Trimmed, the third row has 149 characters; its first 75 end in a space at index 74, so fifteen
// whole words and the ellipsis remain.
it.each([
  ['Found it. Want me to open it?', 'Found it. Want me to open it?'],
  ['Found two. Shall I use the red or the blue one?”', 'Shall I use the red or the blue one?'],
  ['word '.repeat(30), `${'word '.repeat(14)}word…`],
])('previews the assistant turn %#', (text, preview) => {
  expect(realtimeTurnPreview({ role: 'assistant', text })).toBe(preview)
})

// A caption that the last reply lacks hides both turns, whereas an unmatched activity line hides
// neither.
it.each<[RealtimeTurn[], string, string, RealtimeTurn[]]>([
  [[reply, ask], '', '', [ask]],
  [[ask, reply], '', '', [ask, reply]],
  [[ask, reply, reply], '', '', [reply]],
  [[ask, reply], 'It is cheaper.', '', [ask]],
  [[ask, reply], 'Something newer', '', []],
  [[ask, reply], '', 'It is cheaper.', [ask]],
  [[ask, reply], '', 'Looking it up', [ask, reply]],
])('picks the turns to show (case %#)', (turns, caption, activity, shown) => {
  expect(transcriptTurns(turns, caption, activity)).toEqual(shown)
})
