/*
 * Tests how a plan is read while its text still arrives: when the first step is handed on, which
 * steps may run early, and how much of an answer shows. Some tests feed deltas to a consumer and
 * watch its hooks; the others call the readers and step checks directly.
 */
import fc from 'fast-check'
import { describe, expect, it, vi } from 'vitest'
import { loopStep } from '../../../../../shared/loop/plan/builders.testing.ts'
import {
  emptyInterpretation,
  type WireStep,
  wirePlan,
  wireStep,
} from '../../../../../shared/loop/plan/wire-plan.ts'
import { LOOP_STREAM_CONTROL_PREFIX } from '../../../../../shared/loop/planner.ts'
import { createStreamPlanConsumer } from './consumer.ts'
import { answerCopies, streamedAnswer, streamedQuick } from './streamed-answer.ts'
import { earlyStepOk, normalizeWireCheck, sameStreamedWireStep } from './wire-steps.ts'

/**
 * The quotes and the lone brace sit inside a string, so a scan that counted them would close the
 * step too early.
 */
const look = wireStep({ id: 'see', tool: 'look', text: 'a "quoted" } brace' })
const send = wireStep({ id: 'post', tool: 'service', effect: 'send' })
/**
 * The nested `steps` come before the real ones and hold a sending step, so a search for the key at
 * any depth would pick the wrong list.
 */
const textOf = (...steps: WireStep[]) =>
  JSON.stringify({ interpretation: { steps: [send] }, why: 'steps', steps, next: 'done' })
const frame = (fields: object) => LOOP_STREAM_CONTROL_PREFIX + JSON.stringify(fields)

function firstSteps(deltas: string[]): string[] {
  const ids: string[] = []
  const consume = createStreamPlanConsumer({
    onFirstStep: ({ id }) => ids.push(id),
    // Plain text calls this before the step is offered, so the ids arrive only because the throw
    // is swallowed.
    onText() {
      throw new Error('a failing hook')
    },
  })
  for (const delta of deltas) consume(delta)
  return ids
}

describe('the first step', () => {
  it('is handed on by the character that closes it', () => {
    const text = textOf(look, send)
    const end = text.indexOf(JSON.stringify(look)) + JSON.stringify(look).length
    expect(firstSteps([...text.slice(0, end - 1)])).toEqual([])
    expect(firstSteps([...text.slice(0, end)])).toEqual(['see'])
    expect(firstSteps([...text])).toEqual(['see'])
  })

  const planBlock = [frame({ t: 'start', name: 'plan' }), frame({ t: 'delta', d: textOf(look) })]
  const toolBlock = (i: number, name: string, input: object) => [
    frame({ t: 'start', i, name }),
    frame({ t: 'stop', i, input }),
  ]
  // A sending step in front decides the matter and blocks the `look` behind it, while a reset
  // clears that decision, so 'see' comes twice. Of two tool blocks, index 1 gives 's2' and the
  // second is ignored.
  it.each([
    ['a first step that sends', [...textOf(send, look)], []],
    ['a reset', [textOf(look), frame({ t: 'reset' }), textOf(look)], ['see', 'see']],
    ['an open plan block', planBlock, []],
    [
      'a plan block that stops with a list as input',
      [...planBlock, frame({ t: 'stop', input: [] })],
      ['see'],
    ],
    [
      'two tool blocks',
      [...toolBlock(1, 'look', { input: { full: true } }), ...toolBlock(2, 'look', {})],
      ['s2'],
    ],
    ['a broken frame', [`${LOOP_STREAM_CONTROL_PREFIX}{`, textOf(look)], ['see']],
  ])('after %s', (_name, deltas, ids) => {
    expect(firstSteps(deltas)).toEqual(ids)
  })

  it('reports each piece, also of a text that a tool block holds', () => {
    const onPiece = vi.fn()
    const consume = createStreamPlanConsumer({ onPiece })
    for (const piece of [...toolBlock(1, 'files', {}), 'plain']) consume(piece)
    expect(onPiece).toHaveBeenCalledTimes(3)
  })

  // An empty effect compares as 'read' and key order is ignored, but a changed value or an added
  // check makes the steps differ.
  it.each([
    [{ effect: '' }, true],
    [{ input: '{"b":2,"a":1}' }, true],
    [{ input: '{"a":1,"b":3}' }, false],
    [{ done_when: [{ kind: 'front_is', target: 'Notes', value: '' }] }, false],
  ])('equals a final step changed by %j: %s', (change, same) => {
    const streamed = { ...look, input: '{"a":1,"b":2}' }
    expect(sameStreamedWireStep(streamed, { ...streamed, ...change })).toBe(same)
  })

  // Only `open` may carry the effect 'change'. An answer is refused here, although
  // `isReadOnlyWireStep` lets it through.
  it.each([
    [loopStep('open', { effect: 'change' }), true],
    [loopStep('answer'), false],
    [loopStep('files', { action: 'trash' }), false],
    [loopStep('look', { input: { find: '{{out:a}}' } }), false],
    [loopStep('open', { target: 'repo:acme/site' }), false],
  ])('may run early: %j is %s', (step, ok) => {
    expect(earlyStepOk(step)).toBe(ok)
  })

  // 'a.test' is no handle, so it moves; 't2' is one and stays as the target.
  it('gets an address moved from the target of "url_is" to its value', () => {
    expect(normalizeWireCheck({ kind: 'url_is', target: ' a.test ' })).toEqual({
      kind: 'url_is',
      target: 'front',
      value: 'a.test',
    })
    expect(normalizeWireCheck({ kind: 'url_is', target: 't2' })).toEqual({
      kind: 'url_is',
      target: 't2',
      value: '',
    })
  })
})

describe('a streamed answer', () => {
  it('is a prefix of the final text wherever the stream is cut', () => {
    fc.assert(
      fc.property(fc.string({ unit: 'binary' }), (text) => {
        const steps = [wireStep({ id: 'a', tool: 'answer', text })]
        const json = JSON.stringify(
          wirePlan({ interpretation: emptyInterpretation('answer', 'answer'), steps }),
          null,
          1,
        )
        // Cuts the JSON at each length short of the whole, so also inside escapes and between keys
        // and values.
        for (let length = 0; length < json.length; length++) {
          const answer = streamedAnswer(json.slice(0, length))
          // No answer yet counts as the empty prefix, but once closed the text must match in full.
          expect(answer?.closed ? answer.text === text : text.startsWith(answer?.text ?? '')).toBe(true)
        }
        expect(streamedAnswer(json)).toEqual({
          text,
          closed: true,
          input: '',
          mode: 'answer',
          speak: 'answer',
          lacks: '',
        })
      }),
    )
  })

  it('is not read from a plan that starts with another tool', () => {
    // `look` has a text too, so the tool name alone has to rule it out.
    expect(streamedAnswer(textOf(look))).toBeNull()
  })

  // Nothing is read until the verdict has closed. The escape that is cut off after 'café' is held
  // back instead of being shown in part.
  it.each([
    ['{"answered":"ye', null],
    ['{"answered":"yes",', { answered: 'yes', text: '', closed: false }],
    ['{"answered":"yes","answer":"caf\\u00e9\\u00', { answered: 'yes', text: 'café', closed: false }],
  ])('reads the quick reply %s', (text, quick) => {
    expect(streamedQuick(text)).toEqual(quick)
  })

  // A blank `copy` and input that does not parse both count as no.
  it('copies only when its input says so', () => {
    expect(['{"copy":" "}', '{', '', { copy_text: 'x' }, '{"copy":true}'].map(answerCopies)).toEqual([
      false,
      false,
      false,
      true,
      true,
    ])
  })
})
