/*
 * Renders a row of three buttons in a real browser and switches `areOut` on and off again. It
 * compares the boxes of the buttons at each stage, and waits with `soon` while the springs move.
 */
import '../../../shared/theme.css'
import { expect, it } from 'vitest'
import { render } from 'vitest-browser-react'
import { soon } from '../../../../../tests/soon.testing.ts'
import { GlassButton } from '../controls/glass-button.tsx'
import { GlassBuds } from './glass-buds.tsx'

const buttons = () => [...document.querySelectorAll('button')].map((button) => button.getBoundingClientRect())

it('brings its buds out of the first button to their places, and back into it, where nobody can reach them', async () => {
  // The mouse may still be where another test left it, and would make a button swell.
  const row = (areOut: boolean) => (
    <div style={{ pointerEvents: 'none' }}>
      <GlassBuds areOut={areOut}>
        <GlassButton>Share</GlassButton>
        <GlassButton>Copy</GlassButton>
        <GlassButton>Send</GlassButton>
      </GlassBuds>
    </div>
  )
  // Visibility is inherited, so the button shows what `place` set on the span around it.
  const isHidden = () => getComputedStyle(document.querySelectorAll('button')[2]!).visibility === 'hidden'
  const view = await render(row(false))
  const [share, copy] = buttons()
  // A bud inside the first piece is scaled down, so the middles are compared and not the edges.
  expect(copy!.left + copy!.width / 2).toBeCloseTo(share!.left + share!.width / 2, 0)
  expect(isHidden()).toBe(true)

  await view.rerender(row(true))
  await soon(() => {
    const [a, b, c] = buttons()
    // The gaps between neighbours, which are even only when both buds have reached their places.
    return [b!.left - a!.right, c!.left - b!.right].map(Math.round)
  }).toEqual([8, 8])
  await view.rerender(row(false))
  await soon(isHidden).toBe(true)
  // Copy and Send sit in inert spans. Share has no such span and stays reachable.
  expect(document.querySelectorAll('[inert] button')).toHaveLength(2)
})
