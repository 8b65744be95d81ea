import { expect, it } from 'vitest'
import { createPopupMotion } from './popup-motion.ts'

const trigger = { x: 60, y: 15, hx: 60, hy: 15, radius: 15 }
const panel = { x: 150, y: 120, hx: 150, hy: 100, radius: 24 }
const FRAME_S = 1 / 60

it('throws the button down, brings the panel to its place, and comes to rest there and back', () => {
  const motion = createPopupMotion()
  const run = (isOpen: boolean) => {
    const frames: { y: number; hy: number; content: number }[] = []
    while (motion.step(isOpen, FRAME_S, false) && frames.length < 300)
      frames.push({ ...motion.shape(trigger, panel), content: motion.content().opacity })
    return frames
  }
  const opening = run(true)
  expect(opening[3]!.y).toBeGreaterThan(trigger.y + 3)
  expect(motion.shape(trigger, panel)).toEqual(panel)
  expect(motion.content()).toEqual({ opacity: 1, blur: 0 })

  const closing = run(false)
  expect(closing.find(({ content }) => content === 0)!.hy).toBeGreaterThan(2 * trigger.hy)
  expect(motion.shape(trigger, panel)).toEqual(trigger)
  expect([opening.length, closing.length].every((frames) => frames < 45)).toBe(true)
})
