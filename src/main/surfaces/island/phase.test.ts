import { expect, it } from 'vitest'
import { type IslandPhaseEvent, initialIslandPhaseState, reduceIslandPhase } from './phase.ts'

const after = (...events: IslandPhaseEvent[]) =>
  events.reduce((state, event) => reduceIslandPhase(state, event).state, initialIslandPhaseState())

const away = { overIsland: false, inGutter: false, hoveringPill: false, standDown: false }

it.each([
  [{ overIsland: true }, true],
  [{ hoveringPill: true }, true],
  [{}, false],
  [{ hoveringPill: true, inGutter: true }, false],
  [{ overIsland: true, hoveringPill: true, standDown: true }, false],
])('with the pointer facts %o, takes clicks: %s', (facts, interactive) => {
  expect(after({ type: 'show' }, { type: 'pointer', ...away, ...facts }).interactive).toBe(interactive)
})

it('shows the window before it applies the phase, and undoes both in the reverse order', () => {
  const shown = reduceIslandPhase(after(), { type: 'show' })
  expect(shown.state).toMatchObject({ phase: 'panel', visible: true, expanded: false })
  expect(shown.effects.map(({ type }) => type)).toEqual([
    'set_visible',
    'update_bounds',
    'set_interactive',
    'set_focusable',
  ])
  const hovered = after({ type: 'show' }, { type: 'pointer', ...away, overIsland: true })
  expect(reduceIslandPhase(hovered, { type: 'hide' }).effects.map(({ type }) => type)).toEqual([
    'set_focusable',
    'set_interactive',
    'set_visible',
  ])
})

it.each<[string, IslandPhaseEvent[], IslandPhaseEvent]>([
  ['a reset at rest', [], { type: 'reset_to_idle' }],
  ['an unchanged pointer', [{ type: 'show' }], { type: 'pointer', ...away }],
  [
    'work over the permission card',
    [{ type: 'show', phase: 'setup' }],
    { type: 'transition', phase: 'working' },
  ],
])('returns the same state and no effects for %s', (_name, before, event) => {
  const state = after(...before)
  const result = reduceIslandPhase(state, event)
  expect(result.state).toBe(state)
  expect(result.effects).toEqual([])
})

it.each([
  ['answer', { heightOverride: 300, activeAskId: 'a1', expanded: true }],
  ['working', { heightOverride: undefined, activeAskId: 'a1', expanded: true }],
  ['panel', { heightOverride: undefined, activeAskId: null, expanded: false }],
] as const)('carries over only what still applies from an answer to %s', (phase, expected) => {
  const answer = { type: 'transition', phase: 'answer', askId: 'a1', heightOverride: 300 } as const
  expect(after(answer, { type: 'transition', phase })).toMatchObject(expected)
})
