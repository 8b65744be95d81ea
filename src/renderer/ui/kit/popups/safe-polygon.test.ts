/*
 * Checks the padded convex shape between a trigger and the popup below it with points near its
 * edges.
 */
import { expect, it } from 'vitest'
import { bridgeBetween } from './safe-polygon.ts'

const box = (left: number, top: number, width: number, height: number) =>
  ({ left, top, right: left + width, bottom: top + height }) as DOMRect

// At x 200 the slanted edge lies at y 20.
it.each([
  { x: 20, y: 10, inside: true },
  { x: 60, y: 30, inside: true },
  { x: 200, y: 60, inside: true },
  { x: 200, y: 10, inside: false },
  { x: 20, y: 96, inside: false },
])('tells whether $x, $y lies on the way from a trigger to its popup: $inside', ({ x, y, inside }) => {
  expect(bridgeBetween(box(0, 0, 40, 20), box(0, 40, 300, 50))({ x, y })).toBe(inside)
})
