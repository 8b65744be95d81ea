/*
 * Runs the whole overlay in a browser against a fake bridge and checks what ends up in the page.
 * Each test calls `mount`, emits the events that the main process would send, and waits with
 * `soon` for the result. The pointer test also takes over the clock, so that it can stop a flight
 * halfway.
 */
import { expect, it, onTestFinished, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { soon } from '../../../tests/soon.testing.ts'
import { IPC_DOMAIN } from '../../shared/ipc/ipc.ts'
import { installFakeBridge } from '../shared/bridge/fake-bridge.testing.ts'
import { Overlay } from './overlay.tsx'

const { overlay } = IPC_DOMAIN
const RING = { x: 20, y: 20, w: 60, h: 30, explanation: '', displayBounds: { x: 0, y: 0, w: 1440, h: 900 } }
/**
 * Returns a function, so that `soon` can take the count itself. Call the result to count at once.
 */
const count = (selector: string) => () => document.querySelectorAll(selector).length

async function mount() {
  const main = installFakeBridge()
  await render(<Overlay bridge={window.jarnOverlay} />)
  onTestFinished(() => void vi.restoreAllMocks())
  // Events are emitted only after the overlay has reported that it is ready.
  await soon(() => main.calls(overlay, 'jarn:overlay:ready')).toHaveLength(1)
  return main
}

it('removes a ring that left the list, but keeps one that came back during its fade', async () => {
  const main = await mount()
  const [first, second] = [
    { ...RING, id: 1, explanation: 'first' },
    { ...RING, id: 2, explanation: 'second' },
  ]
  main.emit(overlay, 'overlay:ring', { ...RING, explanation: 'single' })
  main.emit(overlay, 'overlay:ringFade')
  main.emit(overlay, 'overlay:ring', { ...RING, explanation: 'next' })
  // The first ring leaves with the empty list and returns at once, so it must stay. The second
  // never returns.
  for (const rings of [[first, second], [], [first]]) main.emit(overlay, 'overlay:rings', rings)
  await soon(() => document.body.textContent?.trim()).toBe('nextfirst')
  expect(count('.jarn-ring--fading')()).toBe(0)
})

it('shows all sides of a ring at the edge of the display', async () => {
  const main = await mount()
  main.emit(overlay, 'overlay:ring', { ...RING, x: 0, y: 0 })
  await soon(count('.jarn-ring-outline')).toBe(1)
  const { left, top } = document.querySelector<HTMLElement>('.jarn-ring-outline')!.style
  expect([left, top]).toEqual(['0px', '0px'])
})

it('flies the pointer through the places between two points, and then requests no frames', async () => {
  const main = await mount()
  const cursor = {
    task: 'task',
    pid: 0,
    windowId: 0,
    generation: 0,
    at: 0,
    target: { x: 0, y: 0, width: 0, height: 0 },
  }
  // Reads the first number of `translate`, which is x. Without a pointer it is NaN, which fails
  // the comparisons.
  const left = () =>
    Number.parseFloat(document.querySelector<SVGElement>('.jarn-agent-cursor')?.style.translate ?? '')
  // The first place is taken without a flight. At x = 0 the hotspot offset puts the drawing at
  // -2.3.
  main.emit(overlay, 'overlay:agentCursor', { ...cursor, seq: 1, x: 0, y: 0.5 })
  await soon(left).toBeLessThan(0)

  // With the clock held at 0, the flight cannot progress until the test moves the time.
  const clock = vi.spyOn(performance, 'now').mockReturnValue(0)
  const frames = vi.spyOn(window, 'requestAnimationFrame')
  main.emit(overlay, 'overlay:agentCursor', { ...cursor, seq: 2, x: 1, y: 0.5 })
  // The flight reads its start time before it requests a frame, so the clock may move only after
  // this.
  await soon(() => frames.mock.calls.length).toBeGreaterThan(0)
  clock.mockReturnValue(180)
  await soon(left).toSatisfy((x) => x > 10 && x < innerWidth - 10)
  clock.mockReturnValue(5000)
  await soon(left).toBeCloseTo(innerWidth - 2.3)
  frames.mockClear()
  await new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)))
  // Both calls are the test's own nested requests, so the overlay has made none.
  expect(frames).toHaveBeenCalledTimes(2)
})

it('removes the snow once it has faded out', async () => {
  const main = await mount()
  main.emit(overlay, 'overlay:snow', { action: 'start', active: true })
  // The snow must be seen first, or the final count of 0 would pass before it ever appeared.
  await soon(count('.jarn-overlay-snow')).toBe(1)
  main.emit(overlay, 'overlay:snow', { action: 'stop', active: false })
  await soon(count('.jarn-overlay-snow')).toBe(0)
})

// At `innerWidth - 60` the 40 wide control ends 20 pixels from the right edge, so only the left
// has room. One as wide as the window leaves neither side.
it.each([
  ['right', { x: 20 }],
  ['left', { x: innerWidth - 60 }],
  ['below', { x: 0, w: innerWidth }],
])('points at a settings control from the side with room: %s', async (side, place) => {
  const main = await mount()
  // `place` comes last, so that its width can replace the 40.
  main.emit(overlay, 'overlay:pointer', { y: 20, w: 40, h: 20, label: 'Turn this on', ...place })
  await soon(count(`.jarn-overlay-pointer--${side}`)).toBe(1)
})
