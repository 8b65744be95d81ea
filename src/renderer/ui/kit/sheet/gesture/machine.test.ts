/*
 * Feeds events to the gesture machine and checks the phase and the effects that come back. The
 * machine holds no state of its own here: `run` passes each returned state to the next call, and a
 * test can branch from any state it has kept. Time comes in with the events, so springs are
 * sampled at chosen moments without a clock. The cases go from presses and drags through releases,
 * interrupted motions and closing to content that scrolls inside the sheet.
 */
import { expect, it } from 'vitest'
import { rubberBand } from '../../../motion/rubber-band.ts'
import { sheetPhysics } from '../physics.ts'
import type { GestureConfig, GestureEffect, GestureEvent, GestureState, ScrollContext } from './gesture.ts'
import { currentMotion, initialState, next } from './machine.ts'

const SLOP = 8
/**
 * The slops are set here so that the distances below do not depend on the preset. The points must
 * ascend, because the last one is taken as the largest.
 */
const config: GestureConfig = {
  physics: { ...sheetPhysics.ios, touchSlop: SLOP, mouseSlop: 3 },
  dismissible: true,
  expandOnScroll: true,
  dimension: 800,
  snapPoints: [
    { id: 'low', extent: 200 },
    { id: 'middle', extent: 400 },
    { id: 'high', extent: 700 },
  ],
}
/**
 * A sheet that may not be dismissed resists below its smallest point, where `config` follows the
 * pointer one to one.
 */
const firm = { ...config, dismissible: false }
const [low, middle, high] = [initialState(200, 0), initialState(400, 1), initialState(700, 2)]
/**
 * A resting index of -1 stands for a closed sheet.
 */
const closed = initialState(0, -1)

const down = (pointer: 'mouse' | 'pen' | 'touch' = 'touch', time = 0): GestureEvent => ({
  type: 'down',
  time,
  x: 50,
  y: 500,
  pointer,
})
/** Moves the pointer to this distance from where it was pressed. A negative `y` opens the sheet. */
const to = (y: number, scroll?: ScrollContext, x = 0): GestureEvent => ({
  type: 'move',
  time: 0,
  x: 50 + x,
  y: 500 + y,
  scroll,
})
/**
 * Pointer velocity is negative in the opening direction, like `y`, while the velocities in effects
 * are positive there.
 */
const up = (velocity = 0): GestureEvent => ({ type: 'up', time: 100, velocity })
const snapTo = (id: string, time = 0): GestureEvent => ({ type: 'snap-to', time, id, reason: 'imperative' })

/** Runs events one after the other. `effects` are those of the last. */
function run(start: GestureState, events: GestureEvent[], settings = config) {
  let state = start
  let effects: readonly GestureEffect[] = []
  // The parentheses make this an assignment to the two variables instead of a block. Effects are
  // replaced on each turn, not collected.
  for (const event of events) ({ state, effects } = next(state, event, settings))
  return { state, effects, types: effects.map(({ type }) => type) }
}

// Reaching the slop is enough: 7 px of touch stay pending and 8 px drag. The same 3 px drag with a
// mouse but not with a pen. A move that is longer across than along gives the gesture up, while an
// even diagonal still drags.
it.each([
  { name: 'a press on a closed sheet', start: closed, events: [down()], phase: 'idle' },
  { name: 'a press', start: low, events: [down()], phase: 'pending' },
  { name: 'a move within the slop', start: low, events: [down(), to(SLOP - 1)], phase: 'pending' },
  { name: 'a move by the slop', start: low, events: [down(), to(SLOP)], phase: 'dragging' },
  { name: 'a pen within the slop', start: low, events: [down('pen'), to(3)], phase: 'pending' },
  { name: 'a mouse by its slop', start: low, events: [down('mouse'), to(3)], phase: 'dragging' },
  { name: 'a move across', start: low, events: [down(), to(9, undefined, 10)], phase: 'idle' },
  { name: 'a diagonal move', start: low, events: [down(), to(-9, undefined, 9)], phase: 'dragging' },
  { name: 'a tap', start: low, events: [down(), up()], phase: 'idle' },
  { name: 'a call during a drag', start: low, events: [down(), to(-20), snapTo('high')], phase: 'dragging' },
  { name: 'an unknown snap point', start: low, events: [snapTo('none')], phase: 'idle' },
  { name: 'a nudge of a closed sheet', start: closed, events: [{ type: 'nudge', time: 0 }], phase: 'idle' },
] as const)('is $phase after $name', ({ start, events, phase }) => {
  expect(run(start, [...events]).state.phase).toBe(phase)
})

// The first 8 px are taken off once, on the side where the drag began. The sheet shows 200 at y
// -8, so 13 px up gives 205, and turning back to y 38 is 46 px down from there: 154.
it('follows the pointer without a jump by the slop', () => {
  expect(run(low, [down(), to(-SLOP - 5)]).effects).toEqual([{ type: 'move', extent: 205 }])
  expect(run(low, [down(), to(-SLOP - 5), to(SLOP + 30)]).effects).toEqual([
    { type: 'move', extent: 200 - 2 * SLOP - 30 },
  ])
})

// `y` is how far the sheet itself moves. From 200, the halfway mark to the next point is 300: -99
// leaves it at 299 and it goes back, -101 leaves it at 301 and it goes on, even with a slow
// velocity the other way. A fling goes to the neighbouring point unless `skipSnapPoints` is set. A
// null target means that the sheet closes.
it.each([
  { name: 'slowly below the middle', start: low, y: -99, velocity: 0, target: 'low' },
  { name: 'slowly above the middle', start: low, y: -101, velocity: 0.2, target: 'middle' },
  { name: 'with a short fling', start: low, y: -10, velocity: -0.4, target: 'middle' },
  { name: 'with a fling past two points', start: low, y: -10, velocity: -5, target: 'middle' },
  {
    name: 'with a fling past two points, if it may',
    start: low,
    y: -10,
    velocity: -5,
    skips: true,
    target: 'high',
  },
  { name: 'against the way it was dragged', start: middle, y: -50, velocity: 1, target: 'middle' },
  { name: 'with a fling from the smallest point', start: low, y: 10, velocity: 0.4, target: null },
  { name: 'slowly near its edge', start: low, y: 150, velocity: 0, target: null },
])('goes to $target when it is released $name', ({ start, y, velocity, skips = false, target }) => {
  const settings = { ...config, physics: { ...config.physics, skipSnapPoints: skips } }
  // The slop is added in the direction of the move, so that exactly `y` px reach the sheet.
  const { state, effects } = run(start, [down(), to(y + SLOP * Math.sign(y)), up(velocity)], settings)
  const { id } = config.snapPoints[start.restingIndex]!
  const extent = config.snapPoints.find((point) => point.id === target)?.extent ?? 0
  expect(effects[0]).toMatchObject({ type: 'settle', from: start.extent - y, to: extent })
  const reports = target
    ? [{ type: 'snap', id: target, reason: 'swipe' }]
    : [{ type: 'dismiss', reason: 'swipe' }]
  // A return to the point where the sheet rested is not reported, as nothing has changed for the
  // listener.
  expect(effects.slice(1)).toEqual(target === id ? [] : reports)
  expect(next(state, { type: 'settled' }, settings).state).toMatchObject({ phase: 'idle', extent })
})

it('resists beyond the largest point, and is flung from there with the speed that is seen', () => {
  const pulled = run(high, [down(), to(-SLOP - 200)])
  const shown = 700 + rubberBand(200, 800)
  expect(pulled.effects).toEqual([{ type: 'move', extent: expect.closeTo(shown, 6) }])
  // A small difference quotient gives the slope of the band at 200 px. The finger moves at 2 px/ms
  // but the sheet more slowly, and the spring has to start at the sheet's speed or the release
  // would show a jerk.
  const speed = (rubberBand(200.001, 800) - rubberBand(200, 800)) / 0.001
  const [settle] = next(pulled.state, up(-2), config).effects
  expect(settle).toMatchObject({ to: 700, velocity: expect.closeTo(2 * speed, 3) })
})

// The sheet settles at 200 in each row. Only a long pull or a quick one counts as an attempt to
// dismiss; a slow 20 px goes back without a report.
it.each([
  { y: 20, velocity: 0, refused: false },
  { y: 190, velocity: 0, refused: true },
  { y: 20, velocity: 1, refused: true },
])('returns a sheet that may not close ($y px at $velocity px/ms)', ({ y, velocity, refused }) => {
  const { state, effects } = run(low, [down(), to(SLOP + y), up(velocity)], firm)
  expect(state).toMatchObject({ phase: 'settling', to: 200, targetIndex: 0 })
  expect((state as { from: number }).from).toBeCloseTo(200 - rubberBand(y, 800), 6)
  expect(effects.slice(1)).toEqual(refused ? [{ type: 'attempt-dismiss', reason: 'swipe' }] : [])
})

it('catches a moving sheet where it is, also beyond its largest point', () => {
  const flung = run(initialState(650, 1), [down(), to(-SLOP - 40), up(-6)])
  expect(flung.effects[1]).toEqual({ type: 'snap', id: 'high', reason: 'swipe' })
  // The release is at 100 ms, so the search starts there and takes the first millisecond at which
  // the spring has overshot 700 by more than 5 px.
  const time = Array.from({ length: 400 }, (_, i) => 100 + i).find(
    (at) => currentMotion(flung.state, at).extent > 705,
  )!
  const { extent } = currentMotion(flung.state, time)
  const caught = next(flung.state, down('touch', time), config)
  expect(caught.effects).toEqual([{ type: 'move', extent }])
  // A caught sheet is dragged at once, without slop. Beyond 700 the finger's extent and the shown
  // one differ, so the anchor has to allow for the band, or a move by nothing would make the sheet
  // jump.
  expect(next(caught.state, to(0), config).effects).toEqual([
    { type: 'move', extent: expect.closeTo(extent, 6) },
  ])
})

// A snap is reported when the motion starts, not when it arrives. At time 0 the sheet still stands
// at 200 but `middle` has been reported, so going back to `low` is news, while asking for `middle`
// again is not.
it('reports the way back when it is caught or called back before it arrives', () => {
  const back = { type: 'snap', id: 'low' }
  expect(run(low, [snapTo('middle'), down(), to(1), up(0)]).effects[1]).toMatchObject(back)
  expect(run(low, [snapTo('middle'), snapTo('low')]).effects[1]).toMatchObject(back)
  expect(run(low, [snapTo('middle'), snapTo('middle')]).types).toEqual(['settle'])
})

it('hands the running motion on to the next one', () => {
  const { state } = run(low, [snapTo('high')])
  // At 60 ms the spring is under way. Extent and velocity must both carry over, or the change of
  // target would show as a jump or a stop.
  const motion = currentMotion(state, 60)
  expect(motion.velocity).toBeGreaterThan(1)
  expect(next(state, snapTo('middle', 60), config).effects[0]).toMatchObject({
    from: motion.extent,
    velocity: motion.velocity,
    dampingRatio: config.physics.momentumDampingRatio,
  })
})

it('closes from any phase, and dips on a nudge', () => {
  const close = { type: 'close', time: 0 } as const
  // The event lists leave the sheet idle, pending, dragging and settling in turn.
  for (const events of [[], [down()], [down(), to(-40)], [snapTo('high')]])
    expect(run(low, [...events, close]).types).toEqual(['settle', 'dismiss'])

  // A nudge reports no snap, and once it has settled the state equals the one before it.
  const nudged = run(middle, [{ type: 'nudge', time: 0 }])
  expect(nudged.types).toEqual(['settle'])
  expect(currentMotion(nudged.state, 40).extent).toBeLessThan(399)
  expect(next(nudged.state, { type: 'settled' }, config).state).toEqual(middle)
})

// Less than 1 px counts as closed, but at 1 px the sheet still belongs to its smallest point. One
// that may not be dismissed rests there even at 0. At 390 the nearest point is `middle`, where it
// rested before, so there is no report.
it.each([
  { extent: 0.9, settings: config, rests: -1, effect: { type: 'dismiss', reason: 'swipe' } },
  { extent: 1, settings: config, rests: 0, effect: { type: 'snap', id: 'low', reason: 'swipe' } },
  { extent: 0, settings: firm, rests: 0, effect: { type: 'snap', id: 'low', reason: 'swipe' } },
  { extent: 390, settings: config, rests: 1, effect: undefined },
])('takes over a sheet that the browser left at $extent px', ({ extent, settings, rests, effect }) => {
  const { state, effects } = run(middle, [{ type: 'rest', extent }], settings)
  expect(state).toMatchObject({ phase: 'idle', restingIndex: rests })
  expect(effects).toEqual(effect ? [effect] : [])
})

const top = { atStart: true, atEnd: false }
const within = { atStart: false, atEnd: false }
const bottom = { atStart: false, atEnd: true }

// These are the branches of `handoff`. A push moves the sheet only if it can still grow and
// `expandOnScroll` allows it; a pull moves it only when the list is at its start.
it.each([
  {
    name: 'pushing up on a list below the largest point',
    start: low,
    y: -20,
    scroll: within,
    phase: 'dragging',
  },
  {
    name: 'the same when the list scrolls first',
    start: low,
    y: -20,
    scroll: within,
    expands: false,
    phase: 'scrolling',
  },
  { name: 'pushing up on a list at the largest point', start: high, y: -20, scroll: top, phase: 'scrolling' },
  { name: 'pulling down a scrolled list', start: high, y: 20, scroll: within, phase: 'scrolling' },
  { name: 'pulling down a list at its top', start: high, y: 20, scroll: top, phase: 'dragging' },
])('is $phase on $name', ({ start, y, scroll, expands = true, phase }) => {
  expect(run(start, [down(), to(y, scroll)], { ...config, expandOnScroll: expands }).state.phase).toBe(phase)
})

// The list uses up the way to y 60, and the drag is anchored there without a second slop. The next
// 15 px therefore take the sheet from 700 to 685.
it('follows the finger down once the list has reached its top', () => {
  const scrolled = run(high, [down(), to(20, within), to(60, top)])
  expect(scrolled.state).toMatchObject({ phase: 'dragging', extent: 700 })
  expect(next(scrolled.state, to(75, top), config).effects).toEqual([{ type: 'move', extent: 685 }])
})

it('scrolls the list by what a push goes beyond the largest point, and lets it coast', () => {
  // After the slop the finger asks for 400 + 330 = 730. The sheet takes it up to 700, and the
  // remaining 30 px scroll the list.
  const full = run(middle, [down(), to(-SLOP - 100, top), to(-SLOP - 330, top)])
  expect(full.effects).toEqual([
    { type: 'move', extent: 700 },
    { type: 'scroll', delta: 30 },
  ])
  const further = next(full.state, to(-SLOP - 350, within), config)
  expect(further.effects).toEqual([{ type: 'scroll', delta: 20 }])
  // The drag began at `middle`, so `high` is reported on release, next to the fling with its sign
  // turned.
  expect(next(further.state, up(-1.5), config)).toEqual({
    state: high,
    effects: [
      { type: 'fling-scroll', velocity: 1.5 },
      { type: 'snap', id: 'high', reason: 'swipe' },
    ],
  })
  // The list ends under the finger, and the sheet goes on from where it stands.
  const beyond = next(further.state, to(-SLOP - 360, bottom), config)
  // Only the last 10 px stretch the sheet. Those that scrolled the list are spent and must not
  // count again.
  expect(beyond.effects).toEqual([{ type: 'move', extent: expect.closeTo(700 + rubberBand(10, 800), 6) }])
})
