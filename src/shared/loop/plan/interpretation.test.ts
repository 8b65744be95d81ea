import { expect, it } from 'vitest'
import type { BindingContext } from './binding.ts'
import { type PlanDestination, parseInterpretation } from './interpretation.ts'
import type { LoopStep } from './loop-plan.ts'
import { sendsToOwnAssistant } from './own-assistant.ts'
import { emptyInterpretation } from './wire-plan.ts'

const EMPTY = emptyInterpretation('do', 'result')
const GATED: BindingContext = {
  situation: new Set(['w1']),
  artifacts: new Set(['a-abc123-1']),
  focus: new Set(['report']),
  steps: new Set(['read']),
  readsOnly: false,
  gated: true,
}

const parse = (changes: object, context: Partial<BindingContext> = {}) =>
  parseInterpretation({ ...EMPTY, ...changes }, { ...GATED, ...context })
const referent = (id: string) => ({ phrase: 'it', id, from: 'user', confidence: 'sure' })
const destination = (changes: object) => ({ destination: { ...EMPTY.destination, from: 'user', ...changes } })
const item = (id: string) => ({ id, text: '  hi', from: 'user', source_step: 'nowhere' })

it.each<[string, object]>([
  ['bad_mode', { mode: 'guess', speak: 'loud' }],
  ['bad_speak', { speak: 'loud' }],
  ['bad_interpretation', { destination: [] }],
  ['bad_referent', { referents: [{ ...referent('w1'), from: 'nowhere' }] }],
  ['bad_destination', destination({ kind: 'planet', id: 'w1' })],
  ['bad_destination', destination({ kind: 'person' })],
  ['bad_destination', destination({ kind: 'app', id: 'w1', from: '' })],
  ['bad_destination:w9', destination({ kind: 'app', id: 'w9' })],
  ['bad_content', { content: [item('a'), item(' a ')] }],
  ['bad_constraints', { constraints: { stop_before: 'lunch' } }],
])('refuses with %s: %j', (reason, changes) => {
  expect(parse(changes)).toEqual({ ok: false, reason })
})

it('keeps bound referents and drops the others', () => {
  const bound = [
    'w1',
    'a-abc123-1',
    'report',
    'read',
    'repo:acme/site',
    '~/a.txt',
    'https://a.example',
    'a@b.example',
  ]
  expect(parse({ referents: bound.map(referent) })).toMatchObject({
    value: { referents: bound.map(referent) },
  })
  expect(parse({ referents: ['', 't4', 'a-abc123-2', 'Notes'].map(referent) })).toMatchObject({
    value: { referents: [] },
  })
})

it.each<[object, Partial<BindingContext>, object | undefined]>([
  [{ id: 'w1' }, {}, undefined],
  [{ kind: 'app', id: 'w9' }, { readsOnly: true }, undefined],
  [
    { kind: 'file', from: '' },
    { fileTarget: '~/a.txt' },
    { kind: 'file', id: '~/a.txt', display: '~/a.txt', from: 'step' },
  ],
  [
    { kind: 'tab', display: 'https://a.example' },
    { gatedScreen: 'w1' },
    { kind: 'tab', id: 'https://a.example', display: 'https://a.example', from: 'user' },
  ],
  [
    { kind: 'app', display: 'Notes' },
    { gatedScreen: 'w1' },
    { kind: 'app', id: 'w1', display: 'Notes', from: 'user' },
  ],
  [
    { kind: 'app', from: 'read' },
    { gatedService: 'mail' },
    { kind: 'app', id: 'app:mail', display: 'app:mail', from: 'read' },
  ],
])('fills or drops the destination %j with %j', (given, context, expected) => {
  const result = parse(destination(given), context)
  expect(result.ok ? result.value.destination : result).toEqual(expected)
})

it('keeps content untrimmed and drops malformed constraints', () => {
  const result = parse({
    content: [item('a')],
    constraints: { stop_before: ' send ', same_tab: 'true', editor: ' ', ordered: 'money' },
  })
  expect(result.ok && [result.value.content, result.value.constraints]).toEqual([
    [{ id: 'a', text: '  hi', from: 'user' }],
    { stop_before: 'send' },
  ])
})

it('keeps the source step of quoted content only', () => {
  const content = ['read', 'jarn'].map((from) => ({ id: from, text: '', from, source_step: 'read' }))
  const result = parse({ content }, { sources: new Set(['read']) })
  expect(result.ok && result.value.content.map(({ source_step }) => source_step)).toEqual(['read', undefined])
})

it.each<[string, LoopStep['effect'], PlanDestination['kind'] | undefined, boolean]>([
  ['Claude', 'send', undefined, true],
  ['Claude', 'send', 'app', true],
  ['Claude', 'send', 'file', false],
  ['Claude', 'money', undefined, false],
  ['Messages', 'send', undefined, false],
])(
  "tells whether a step into %s with effect %s and destination %s goes to the user's assistant",
  (app, effect, kind, expected) => {
    const step: LoopStep = {
      id: 'a',
      tool: 'computer',
      target: 'w1',
      effect,
      input: {},
      uses: [],
      after: [],
      wait_for: [],
      done_when: [],
    }
    const destination = kind && { kind, id: 'x', display: 'x', from: 'user' as const }
    const interpretation = {
      mode: 'do',
      speak: 'result',
      referents: [],
      content: [],
      constraints: {},
      destination,
    } as const
    expect(
      sendsToOwnAssistant(step, [{ id: 'w1', app }], { ...interpretation, referents: [], content: [] }),
    ).toBe(expected)
  },
)
