/*
 * Runs real sweeps in a browser and watches them from outside, through computed styles, attributes
 * and the calls of `change`. The tests mount a small page with `openSteps`, start a sweep with
 * `sweepTo`, and wait for a visible sign of the phase they need before they act. `isAtRest` then
 * tells that the sweep has cleaned up. Sweeps that are too slow to end by themselves are ended by
 * an input or a `visibilitychange` event.
 */
import { useState } from 'react'
import { flushSync } from 'react-dom'
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { soon } from '../../../../tests/soon.testing.ts'
import type { SweepOptions } from './settings.ts'
import { sweepPage } from './sweep-page.ts'

const root = document.documentElement
const pressed = vi.fn()

/**
 * Hands out its setter on each render. `flushSync` puts the new step into the DOM before `show`
 * returns, so the view transition captures the new page and not the old one.
 */
function Steps({ onReady }: { onReady(show: (step: number) => void): void }) {
  const [step, setStep] = useState(0)
  onReady((next) => flushSync(() => setStep(next)))
  return (
    <main style={{ height: 600, viewTransitionName: 'steps' }}>
      <h1>Step {step}</h1>
      <button type="button" onClick={pressed}>
        Go on
      </button>
    </main>
  )
}

async function openSteps() {
  let show: (step: number) => void = () => {}
  const screen = await render(
    <Steps
      onReady={(ready) => {
        show = ready
      }}
    />,
  )
  // The mock looks `show` up when it is called, so it uses the setter of the latest render.
  return { screen, show: vi.fn((step: number) => show(step)) }
}

/**
 * `work` has already settled, so the page goes on to the snap at once, and from a flat page that
 * takes 50 ms. `settings` comes last and can replace any of these values.
 */
const sweepTo = (change: () => unknown, settings: Partial<SweepOptions> = {}) =>
  sweepPage({
    at: { x: 500, y: 600 },
    from: 'bottom',
    work: Promise.resolve(),
    snap: 50,
    change,
    ...settings,
  })

const clipOfOldPage = () => getComputedStyle(root, '::view-transition-old(root)').clipPath
/**
 * `settle` removes the attributes and `finish` the drawing, so a match means that the sweep isn't
 * over.
 */
const isAtRest = () =>
  soon(() => document.querySelector('[data-sweep], [data-sweep-unnamed], canvas')).toBeNull()

/** So slow that the sweep lasts until the test ends it. */
const SLOW = { wave: { travel: 1000 } }

/** Records what `read` returns as soon as an element gets the attribute. */
function recordAt<T>(attribute: string, read: () => T): T[] {
  const seen: T[] = []
  // Looks at the first record of a batch only. The removal of the attribute also reports a change,
  // and `hasAttribute` leaves that out.
  const observer = new MutationObserver(([record]) => {
    if ((record!.target as Element).hasAttribute(attribute)) seen.push(read())
  })
  observer.observe(root, { subtree: true, attributeFilter: [attribute] })
  onTestFinished(() => observer.disconnect())
  return seen
}

beforeEach(() => pressed.mockReset())

it('changes the page once, as one picture, and leaves nothing behind', async () => {
  const { screen, show } = await openSteps()
  const nameOfMain = () => getComputedStyle(document.querySelector('main')!).viewTransitionName
  const namesInSweep = recordAt('data-sweep', nameOfMain)
  expect(sweepTo(() => show(1))).toBe(true)
  expect(show).not.toHaveBeenCalled()
  // The names are taken away before `data-sweep` is set, so `main` must already be part of the one
  // picture here.
  await soon(() => namesInSweep).toEqual(['none'])
  await isAtRest()
  expect(show).toHaveBeenCalledOnce()
  await expect.element(screen.getByRole('heading')).toHaveTextContent('Step 1')
  expect(nameOfMain()).toBe('steps')
})

it('lets a press reach the new page', async () => {
  const { show } = await openSteps()
  sweepTo(() => show(1), SLOW)
  await soon(clipOfOldPage).toMatch(/^polygon/)
  // The press lands on the transition's overlay, so the button itself can't be clicked.
  const [button, body] = [document.querySelector('button')!, document.body].map((element) =>
    element.getBoundingClientRect(),
  ) as [DOMRect, DOMRect]
  // The click position counts from the corner of the body, so the body's own offset is subtracted.
  const position = { x: button.x - body.x + 10, y: button.y - body.y + 10 }
  // On a busy machine, the release may come long after the press.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  // Only the timeouts are faked, which keeps the time limit in `handOn` from running out.
  // Animation frames go on, and the sweep can still fade.
  onTestFinished(() => void vi.useRealTimers())
  await userEvent.click(document.body, { position, force: true })
  expect(pressed).toHaveBeenCalledOnce()
  await isAtRest()
})

it('does not freeze the page for a slow change', async () => {
  const { screen, show } = await openSteps()
  const { promise, resolve } = Promise.withResolvers<void>()
  const change = vi.fn(() => promise.then(() => show(1)))
  sweepTo(change, SLOW)
  // The attribute is also absent before the turn, so the call of `change` has to be checked with
  // it. Together they show that the freeze of 200 ms was given up.
  await soon(() => change.mock.calls.length === 1 && !root.hasAttribute('data-sweep')).toBe(true)
  expect(show).not.toHaveBeenCalled()
  resolve()
  await expect.element(screen.getByRole('heading')).toHaveTextContent('Step 1')
  expect(document.querySelector('[data-sweep-band]')).not.toBeNull()
  // A page that is hidden ends its sweep.
  document.dispatchEvent(new Event('visibilitychange'))
  await isAtRest()
})

it('changes the page at once when another sweep begins', async () => {
  const { screen, show } = await openSteps()
  // The long snap keeps the first sweep from reaching its own change during the test.
  sweepTo(() => show(1), { snap: 60_000 })
  expect(sweepTo(() => show(2))).toBe(true)
  // The second call finishes the first sweep synchronously, which calls `show(1)`. Its own change
  // waits for its turn.
  expect(show.mock.calls).toEqual([[1]])
  await expect.element(screen.getByRole('heading')).toHaveTextContent('Step 2')
  expect(show).toHaveBeenCalledTimes(2)
  await isAtRest()
})

it('keeps an element above the sweep, which shrinks with the page and then is as before', async () => {
  const { show } = await openSteps()
  const keep = document.querySelector('button')!
  const looks = recordAt('data-sweep-kept', () => ({
    name: getComputedStyle(keep).viewTransitionName,
    scale: Number(/^scale\((.+)\)$/.exec(keep.style.transform)?.[1]),
  }))
  // `sink` is 0 by default, which would leave the element's size alone.
  sweepTo(() => show(1), { keep, sink: 1 })
  await soon(() => looks).toHaveLength(1)
  expect(looks[0]!.name).toBe('sweep-keep')
  expect(looks[0]!.scale).toBeLessThan(0.9)
  await isAtRest()
  expect([keep.style.transform, keep.hasAttribute('data-sweep-kept')]).toEqual(['', false])
})

it('uncovers the new page with a soft edge behind the band', async () => {
  const { screen, show } = await openSteps()
  // So slow that it still runs when the test ends it.
  sweepTo(() => show(1), { look: 'band', run: 60_000 })
  const maskOfOldPage = () => getComputedStyle(root, '::view-transition-old(root)').maskPosition
  await soon(() => getComputedStyle(root, '::view-transition-old(root)').maskImage).toMatch(/^url/)
  // The second part of the position is the vertical one. It falls as the band rises from the
  // bottom.
  const before = Number.parseFloat(maskOfOldPage().split(' ')[1]!)
  await soon(() => Number.parseFloat(maskOfOldPage().split(' ')[1]!) < before - 50).toBe(true)
  // A wheel event releases the sweep, which then fades within 220 ms instead of running for a
  // minute.
  window.dispatchEvent(new WheelEvent('wheel'))
  await isAtRest()
  await expect.element(screen.getByRole('heading')).toHaveTextContent('Step 1')
})

it('plays no sweep where the page can not be drawn', async () => {
  const { show } = await openSteps()
  // Only the first read is faked, and that is the check in `sweepPage`.
  vi.spyOn(document, 'hidden', 'get').mockReturnValueOnce(true)
  expect(sweepTo(() => show(1))).toBe(false)
  expect(show).not.toHaveBeenCalled()
})
