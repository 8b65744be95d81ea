/*
 * Steps the popup and menu motions by hand, in fixed frames and without a DOM, and checks both the
 * path and the end of each run. The `run` helpers step a motion until it reports rest and record
 * its frames. A closing run carries on from the state that the opening run left, so their order
 * matters.
 */
import { expect, it } from 'vitest'
import { createMenuMotion } from './menu-motion.ts'
import { createPopupMotion } from './popup-motion.ts'

/**
 * `x` and `y` are the middle, `hx` and `hy` half the size: the trigger reaches from 0 to 30
 * vertically, the panel from 20 to 220.
 */
const trigger = { x: 60, y: 15, hx: 60, hy: 15, radius: 15 }
const panel = { x: 150, y: 120, hx: 150, hy: 100, radius: 24 }
const FRAME_S = 1 / 60

it('throws the button down, brings the panel to its place, and comes to rest there and back', () => {
  const motion = createPopupMotion()
  const run = (isOpen: boolean) => {
    const frames: { y: number; hy: number; content: number }[] = []
    // The limit of 300 frames ends the loop if a motion never settles. The step that returns false
    // isn't recorded.
    while (motion.step(isOpen, FRAME_S, false) && frames.length < 300)
      frames.push({ ...motion.shape(trigger, panel), content: motion.content().opacity })
    return frames
  }
  const opening = run(true)
  // The first step sets `age` to 0, so in the fourth frame it is 3/60 = 0.05 s, before
  // `OUT_AFTER_S`. Only the throw can have moved `y` by then.
  expect(opening[3]!.y).toBeGreaterThan(trigger.y + 3)
  expect(motion.shape(trigger, panel)).toEqual(panel)
  expect(motion.content()).toEqual({ opacity: 1, blur: 0, ride: 'scale' })

  const closing = run(false)
  // When the content is gone, the glass is still more than 30 px in half height, twice that of the
  // button.
  expect(closing.find(({ content }) => content === 0)!.hy).toBeGreaterThan(2 * trigger.hy)
  expect(motion.shape(trigger, panel)).toEqual(trigger)
  // 45 frames are 0.75 s.
  expect([opening.length, closing.length].every((frames) => frames < 45)).toBe(true)
})

it.each([
  ['a menu', createMenuMotion()],
  ['a list', createPopupMotion(true)],
])('brings the glass of %s to the panel and back, and hides its content first', (_, motion) => {
  const run = (isOpen: boolean) => {
    const frames: { hy: number; opacity: number }[] = []
    while (motion.step(isOpen, FRAME_S, false) && frames.length < 300)
      frames.push({ hy: motion.shape(trigger, panel).hy, opacity: motion.content().opacity })
    return frames
  }
  run(true)
  expect(motion.shape(trigger, panel)).toEqual(panel)
  // `item` is optional, so a motion without it counts as having all its items there.
  expect([motion.content().opacity, motion.item?.(3) ?? 1]).toEqual([1, 1])
  const closing = run(false)
  expect(closing.find(({ opacity }) => opacity === 0)!.hy).toBeGreaterThan(trigger.hy)
  expect(motion.shape(trigger, panel)).toEqual(trigger)
  expect(motion.isHome()).toBe(true)
})

it('stays in place in the frames after it was opened at once', () => {
  const motion = createPopupMotion()
  motion.step(true, FRAME_S, true)
  // The jump set `age` to infinity, so neither the wait before coming out nor the one before
  // landing starts again.
  expect(motion.step(true, FRAME_S, false)).toBe(false)
  expect(motion.shape(trigger, panel)).toEqual(panel)
})

it('lets the items of a list arrive one after the other', () => {
  const motion = createPopupMotion(true)
  // Asking for an item also makes the motion wait for it, so `step` can't report rest before item
  // 0 is there.
  while (motion.item!(0) < 1 && motion.step(true, FRAME_S, false));
  // Item 9 starts 9 × 0.035 = 0.315 s after the first, which takes only 0.16 s to arrive. It is
  // therefore still at 0.
  const [second, last] = [motion.item!(1), motion.item!(9)]
  expect([second > last, last]).toEqual([true, 0])
  // The question for item 9 above raised the time to wait for to 0.315 + 0.16 = 0.475 s, so this
  // loop runs until it has arrived.
  while (motion.step(true, FRAME_S, false));
  expect(motion.item!(9)).toBe(1)
})
