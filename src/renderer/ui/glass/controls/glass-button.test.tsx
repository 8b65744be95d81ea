/*
 * Renders `GlassButton` in a browser page and checks what can be seen of it: the pixels of its
 * canvas, its inline styles and its place on the page. The glass is drawn in animation frames, so
 * the tests wait with `soon` for a value to arrive instead of reading it at once. Those that read
 * pixels first wait for `areReady`. Presses are made-up pointer events, and a press lasts until
 * the test sends the matching `pointerup`.
 */
import '../../../shared/theme.css'
import { expect, it } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { soon } from '../../../../../tests/soon.testing.ts'
import { GlassButton } from './glass-button.tsx'

const hosts = () => [...document.querySelectorAll<HTMLElement>('[data-glass-host]')]
/**
 * `every` is true for an empty list, so this says something only after a button has been rendered.
 */
const areReady = () => hosts().every((host) => host.hasAttribute('data-glass-ready'))

function point(type: string, target: HTMLElement, dx = 0) {
  // The box is measured anew in each call, so `dx` counts from where the middle of the target is
  // now, with any swell or pull.
  const { left, top, width, height } = target.getBoundingClientRect()
  const at = { clientX: left + width / 2 + dx, clientY: top + height / 2 }
  target.dispatchEvent(new PointerEvent(type, { bubbles: true, pointerId: 1, button: 0, ...at }))
}

/** Whether there is glass so many pixels right of a button. */
function hasGlassBeside(host: HTMLElement, gap: number) {
  const canvas = host.querySelector('canvas')!
  // Turns CSS pixels into canvas pixels. If the canvas starts 20 px left of a host that is 100 px
  // wide, a gap of 2 is at 100 + 20 + 2 = 122 CSS px, or 244 canvas pixels at a scale of 2.
  const scale = canvas.width / canvas.offsetWidth
  const x = (host.offsetWidth - canvas.offsetLeft + gap) * scale
  // Only a fully opaque pixel counts as glass, so a half transparent one beside the button
  // doesn't.
  return canvas.getContext('2d')!.getImageData(x, canvas.height / 2, 1, 1).data[3] === 255
}

it('flows into the button beside it while it is pressed', async () => {
  await render(
    <div style={{ display: 'flex', gap: 6, padding: 40 }}>
      <GlassButton pull={false}>Show me how</GlassButton>
      <GlassButton>Open the report</GlassButton>
    </div>,
  )
  await soon(areReady).toBe(true)
  const [first] = hosts()
  expect(hasGlassBeside(first!, 2)).toBe(false)
  point('pointerdown', first!)
  // `offsetWidth` leaves out the swell and the canvas grows with its host, so a larger button
  // alone doesn't make this true. The outline of the glass itself has to reach out.
  await soon(() => hasGlassBeside(first!, 0.5)).toBe(true)
  point('pointerup', first!)
  await soon(() => hasGlassBeside(first!, 0.5)).toBe(false)
})

it('follows the pointer that holds it a little, and goes back to its own place', async () => {
  await render(<GlassButton style={{ margin: 40 }}>Allow</GlassButton>)
  await soon(areReady).toBe(true)
  const [button] = hosts()
  // This is the middle of the button, not its left edge. A swell moves the edge even when nothing
  // pulls the button.
  const left = () => button!.getBoundingClientRect().left + button!.getBoundingClientRect().width / 2
  const before = left()
  point('pointerdown', button!)
  point('pointermove', button!, 200)
  await soon(() => left() > before + 4).toBe(true)
  // The pointer is 200 px off, yet the button may follow by less than 20 px.
  expect(left()).toBeLessThan(before + 20)
  point('pointerup', button!)
  // The inline styles have to be gone altogether, not just be near their ends. Only then can the
  // exact comparison below hold.
  await soon(() => button!.style.cssText).not.toMatch(/translate|scale/)
  expect(left()).toBe(before)
})

it('keeps to the pointer that holds it while the page moves it away', async () => {
  const page = (left: number) => <GlassButton style={{ margin: 40, marginLeft: left }}>Allow</GlassButton>
  const view = await render(page(40))
  await soon(areReady).toBe(true)
  const [button] = hosts()
  point('pointerdown', button!)
  // The press must have taken hold before the page moves the button, or there would be nothing to
  // keep to.
  await soon(() => button!.style.scale).not.toBe('')
  await view.rerender(page(240))
  // How far the button is drawn from its place in the layout. The new margin shifts that place by
  // 200 px while the pointer stays, so a button that holds on to the pointer gives a negative
  // number. No `pointermove` is sent: the layout alone causes the pull.
  const moved = () => {
    const { left, width } = button!.getBoundingClientRect()
    return left + width / 2 - button!.offsetLeft - button!.offsetWidth / 2
  }
  await soon(moved).toBeLessThan(-4)
  point('pointerup', button!)
  await soon(() => button!.style.cssText).not.toMatch(/translate|scale/)
})

it('swells briefly for a new label', async () => {
  // The mouse may still be where another test left it, and would make the button swell.
  const still = { pointerEvents: 'none' } as const
  const view = await render(<GlassButton style={still}>Allow</GlassButton>)
  await soon(areReady).toBe(true)
  const [button] = hosts()
  const widest = { scale: 1 }
  // The swell is short and could fall between two looks of `soon`, so each change of the style is
  // recorded. An empty scale stands for the natural size, 1.
  new MutationObserver(() => {
    widest.scale = Math.max(widest.scale, Number.parseFloat(button!.style.scale || '1'))
  }).observe(button!, { attributeFilter: ['style'] })
  await view.rerender(<GlassButton style={still}>Allowed</GlassButton>)
  await soon(() => widest.scale > 1.02).toBe(true)
  await soon(() => button!.style.scale).toBe('')
})

it('dresses a link, which stays a link', async () => {
  await render(
    <GlassButton asChild icon={<i>↗</i>} iconPosition="start" className="wide">
      <a href="#there" className="own">
        Open
      </a>
    </GlassButton>,
  )
  const [link] = hosts()
  // Both class names have to be on the link itself, and no role may turn it into a button for
  // assistive technology.
  expect(link!.matches('a.own.wide:not([role])')).toBe(true)
  expect(link!.textContent).toBe('↗Open')
  await userEvent.click(link!)
  expect(location.hash).toBe('#there')
  // The hash belongs to the page that the tests share, so it is cleared again.
  location.hash = ''
})

it('lights its surroundings when something new has arrived', async () => {
  const button = (flash: number) => (
    <GlassButton flash={flash} style={{ margin: 40 }}>
      Messages
    </GlassButton>
  )
  const view = await render(button(0))
  await soon(areReady).toBe(true)
  const canvas = hosts()[0]!.querySelector('canvas')!
  /** The light above the button, where its shadow is weakest. */
  const light = () => {
    const scale = canvas.width / canvas.offsetWidth
    // Three CSS pixels above the top edge of the host. For a canvas that starts 20 px above it,
    // this is 17 px down from the top of the canvas.
    const y = (-canvas.offsetTop - 3) * scale
    // The red channel is 0 in an empty pixel and in a black shadow of any strength, so only light
    // raises it.
    return canvas.getContext('2d')!.getImageData(canvas.width / 2, y, 1, 1).data[0]!
  }
  expect(light()).toBe(0)
  let brightest = 0
  let frame = 0
  // Looks in every frame and keeps the highest value, because the light fades again by itself. It
  // asks for the next frame each time, and so runs until it is cancelled at the end.
  const watch = () => {
    brightest = Math.max(brightest, light())
    frame = requestAnimationFrame(watch)
  }
  watch()
  await view.rerender(button(1))
  await soon(() => brightest).toBeGreaterThan(20)
  await soon(light).toBe(0)
  cancelAnimationFrame(frame)
})

it('lets a droplet out of its end, and takes it back while it is pressed', async () => {
  const button = (isOut: boolean) => (
    <GlassButton droplet="3" isDropletOut={isOut}>
      Record
    </GlassButton>
  )
  const drop = () => document.querySelector<HTMLElement>('[data-glass-drop]')!
  const host = () => drop().parentElement!
  // The gap between the end of the button and the droplet, which is negative while the droplet is
  // inside.
  const room = () => drop().getBoundingClientRect().left - host().getBoundingClientRect().right
  const opacity = () => getComputedStyle(drop()).opacity
  const view = await render(button(false))
  await soon(opacity).toBe('0')
  await view.rerender(button(true))
  await soon(() => Math.round(room())).toBe(9)
  expect(opacity()).toBe('1')
  // `isDropletOut` stays true from here on, so the press alone takes the droplet back.
  host().dispatchEvent(new PointerEvent('pointerdown', { bubbles: true, button: 0 }))
  await soon(opacity).toBe('0')
  host().dispatchEvent(new PointerEvent('pointerup', { bubbles: true, button: 0 }))
  await soon(opacity).toBe('1')
})

it('is of the colour that it brings, also after it has been drawn again', async () => {
  await render(
    <GlassButton data-glass-fill="" style={{ background: 'rgb(160 0 0)' }}>
      Record
    </GlassButton>,
  )
  await soon(areReady).toBe(true)
  const [host] = hosts()
  const canvas = host!.querySelector('canvas')!
  // The label is an element of its own beside the canvas, so the middle pixel holds the glass
  // without any text.
  const colour = () => [
    ...canvas.getContext('2d')!.getImageData(canvas.width / 2, canvas.height / 2, 1, 1).data,
  ]
  expect(colour()).toEqual([160, 0, 0, 255])
  host!.style.background = 'rgb(0 0 160)'
  // Sent after the style has changed, so that the glass takes up its new look.
  host!.dispatchEvent(new Event('glass-measure'))
  await soon(colour).toEqual([0, 0, 160, 255])
})
