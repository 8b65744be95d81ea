/*
 * Covers what the live line sends as a structured ask and how the memory text for a voice session
 * is trimmed. The first test needs a whole window, the others call plain functions.
 */
import { expect, it } from 'vitest'
import { openWindow } from '../../app.testing.ts'
import { clampMemoryBlock, withoutSeededTurns } from './session-digest.ts'
import { startStructured } from './structured-ask.ts'

it("sends a structured ask with the model's reading, and ignores an echo of what Jarn said", async () => {
  const page = await openWindow()
  const { controller } = page.app
  const options = { source: 'realtime-tool' }
  expect(
    await startStructured(
      controller,
      { ask: 'open the budget', said: 'the budget please', app: 'Numbers' },
      options,
    ),
  ).toBe('started')
  expect(page.requests()).toMatchObject([
    { said: 'the budget please', reading: 'open the budget; app: Numbers', via: 'voice' },
  ])

  controller.speaker.voice('Opening the budget in Numbers.')
  // The ask repeats what the speaker has just said, apart from case and the full stop, so it must
  // start nothing; the request count stays at one.
  expect(await startStructured(controller, { ask: 'opening the budget in numbers' }, options)).toBe('noop')
  expect(page.requests()).toHaveLength(1)
})

it.each([
  ['- asked "Open  Notes" → done\n- fact: likes tea', '- fact: likes tea'],
  ['memories:\n- earlier: Asked "open notes", done', ''],
])('withoutSeededTurns turns %j into %j', (digest, rest) => {
  // Matching ignores case and doubled spaces. In the second row the heading goes too, since no
  // entry is left under it.
  expect(withoutSeededTurns(digest, [{ role: 'user', text: 'open Notes' }])).toBe(rest)
})

it('cuts a memory block between lines, or inside a first line that is too long', () => {
  // Nine characters would reach into "three", so the cut falls back to the end of "two". With no
  // line break to fall back to, exactly five characters remain.
  expect([clampMemoryBlock('one\ntwo\nthree', 9), clampMemoryBlock('one two three', 5)]).toEqual([
    'one\ntwo',
    'one t',
  ])
})
