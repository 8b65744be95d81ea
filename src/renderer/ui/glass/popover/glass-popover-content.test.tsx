/*
 * Opens glass popovers in a real browser and follows them through opening, pressing and closing by
 * what the page shows: opacity, position, filter, attributes and canvas pixels. The shared `open`
 * renders a popover that lies over its trigger, clicks it and resolves once the content is opaque.
 * It hands back a spy on the WebGL draw calls. Motions take several frames, so most expectations
 * are polled with `soon` instead of being read once.
 */
import '../../../shared/theme.css'
import { afterEach, expect, it, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { soon } from '../../../../../tests/soon.testing.ts'
import { Popover, PopoverClose, PopoverTrigger } from '../../kit/popups/popover.tsx'
import { GlassPopoverContent } from './glass-popover-content.tsx'
import { GlassPopoverTrigger } from './glass-popover-trigger.tsx'

afterEach(() => vi.restoreAllMocks())

const panel = () => document.querySelector<HTMLElement>('[data-glass-popup]')
const trigger = () => document.querySelector<HTMLElement>('[data-slot="popover-trigger"]')!
/**
 * The paragraph's parent is the element whose opacity the glass sets in its steps. Without a panel
 * this gives null, so polling can go on until one appears.
 */
const contentOpacity = () => panel() && getComputedStyle(panel()!.querySelector('p')!.parentElement!).opacity

async function open() {
  await render(
    <div style={{ padding: 40 }}>
      <Popover>
        <GlassPopoverTrigger>Why?</GlassPopoverTrigger>
        <GlassPopoverContent over="edge">
          <p>Because it asks first.</p>
          <PopoverClose>Got it</PopoverClose>
        </GlassPopoverContent>
      </Popover>
    </div>,
  )
  // The spy still draws. It also records the context of its calls, through which a test can reach
  // the WebGL context.
  const draw = vi.spyOn(WebGL2RenderingContext.prototype, 'drawArrays')
  await userEvent.click(trigger())
  await soon(contentOpacity).toBe('1')
  return draw
}

it('grows out of its trigger, covers it, and gives it back', async () => {
  const draw = await open()
  await soon(() => draw.mock.calls.length).toBeGreaterThan(0)
  const above = () => trigger().getBoundingClientRect().top - panel()!.getBoundingClientRect().top
  // With zero digits the two tops may differ by less than half a pixel.
  await soon(above).toBeCloseTo(0, 0)
  await soon(() => getComputedStyle(trigger()).opacity).toBe('0')
  await userEvent.click(panel()!.querySelector('button')!)
  await soon(panel).toBeNull()
  await soon(() => getComputedStyle(trigger()).opacity).toBe('1')
})

it('spells the label of its trigger again after a pointer has closed it, and not after a key', async () => {
  const isSpelling = () => trigger().querySelector('[data-glass-letter]')!.getAnimations().length > 0
  await open()
  await userEvent.keyboard('{Escape}')
  await soon(panel).toBeNull()
  await expect.element(trigger()).toHaveAccessibleName('Why?')
  // Closing by a key skips the motion back, so the label isn't marked to appear anew. This is read
  // at once, since polling could miss an animation that ran briefly.
  expect(isSpelling()).toBe(false)

  await userEvent.click(trigger())
  await soon(contentOpacity).toBe('1')
  await userEvent.click(panel()!.querySelector('button')!)
  await soon(panel).toBeNull()
  expect(isSpelling()).toBe(true)
})

it('lights the item that is pressed, and takes the light along while it closes', async () => {
  await open()
  const list = panel()!.querySelector('p')!.parentElement!
  // Opening blurs the content through the same filter, so the test waits for an empty one before
  // it presses.
  await soon(() => list.style.filter).toBe('')
  const close = panel()!.querySelector('button')!
  const press = { bubbles: true, button: 0, pointerId: 1 }
  // Only the pointer goes down here, which keeps the item pressed while the light is awaited.
  close.dispatchEvent(new PointerEvent('pointerdown', press))
  await soon(() => list.style.filter).toMatch(/brightness/)
  close.dispatchEvent(new PointerEvent('pointerup', press))
  close.click()
  await soon(panel).toBeNull()
})

it('becomes a plain card when the graphics card is reset, and closes without waiting for the glass', async () => {
  const draw = await open()
  const context = draw.mock.contexts[0] as WebGL2RenderingContext
  context.getExtension('WEBGL_lose_context')!.loseContext()
  await soon(() => panel()!.hasAttribute('data-glass-off')).toBe(true)
  // Losing the engine removes the inline styles of the list, so the content can't stay stuck at a
  // half-faded opacity.
  expect(contentOpacity()).toBe('1')
  await userEvent.keyboard('{Escape}')
  await soon(panel).toBeNull()
})

it('takes the width and the colour of a trigger that brings them', async () => {
  await render(
    <Popover defaultOpen>
      <PopoverTrigger data-glass-fill="" style={{ width: 230, background: '#500' }}>
        Sort
      </PopoverTrigger>
      <GlassPopoverContent matchWidth opening="menu">
        <p>By name</p>
      </GlassPopoverContent>
    </Popover>,
  )
  await soon(contentOpacity).toBe('1')
  expect(panel()!.offsetWidth).toBe(230)
  expect(getComputedStyle(panel()!).colorScheme).toBe('dark')
  const canvas = panel()!.querySelector('canvas')!
  const colour = () => [
    ...canvas.getContext('2d')!.getImageData(canvas.width / 2, canvas.height / 2, 1, 1).data,
  ]
  // The trigger's #500 is 85 red and no green. The glass lets some of the page through, so the
  // test asks only for clearly more red than green in the middle.
  await soon(() => colour()[0]! > 2 * colour()[1]!).toBe(true)
})
