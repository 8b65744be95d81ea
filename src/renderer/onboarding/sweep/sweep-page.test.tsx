import { useState } from 'react'
import { flushSync } from 'react-dom'
import { beforeEach, expect, it, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { soon } from '../../../../tests/soon.testing.ts'
import { pause } from '../../../shared/util/pause.ts'
import type { SweepOptions } from './settings.ts'
import { sweepPage } from './sweep-page.ts'

const root = document.documentElement
const pressed = vi.fn()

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
  return { screen, show: vi.fn((step: number) => show(step)) }
}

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
const isAtRest = () =>
  soon(() => document.querySelector('[data-sweep], [data-sweep-unnamed], canvas')).toBeNull()

beforeEach(() => pressed.mockReset())

it('changes the page once, as one picture, and leaves nothing behind', async () => {
  const { screen, show } = await openSteps()
  expect(sweepTo(() => show(1))).toBe(true)
  expect(show).not.toHaveBeenCalled()
  await soon(() => root.hasAttribute('data-sweep')).toBe(true)
  expect(getComputedStyle(screen.getByRole('main').element()).viewTransitionName).toBe('none')
  await isAtRest()
  expect(show).toHaveBeenCalledOnce()
  await expect.element(screen.getByRole('heading')).toHaveTextContent('Step 1')
  expect(getComputedStyle(screen.getByRole('main').element()).viewTransitionName).toBe('steps')
})

it('lets a press reach the new page', async () => {
  const { show } = await openSteps()
  // So slow that the old page still shows when the press comes.
  sweepTo(() => show(1), { wave: { travel: 1000 } })
  await soon(clipOfOldPage).toMatch(/^polygon/)
  // The press lands on the transition's overlay, so the button itself can't be clicked.
  const [button, body] = [document.querySelector('button')!, document.body].map((element) =>
    element.getBoundingClientRect(),
  ) as [DOMRect, DOMRect]
  const position = { x: button.x - body.x + 10, y: button.y - body.y + 10 }
  await userEvent.click(document.body, { position, force: true })
  expect(pressed).toHaveBeenCalledOnce()
  await isAtRest()
})

it('does not freeze the page for a slow change', async () => {
  const { screen, show } = await openSteps()
  let shownAt = 0
  sweepTo(async () => {
    await pause(700)
    show(1)
    shownAt = performance.now()
  })
  await expect.element(screen.getByRole('heading')).toHaveTextContent('Step 1')
  await soon(() => document.querySelector('[data-sweep-band]')).not.toBeNull()
  expect(root.hasAttribute('data-sweep')).toBe(false)
  expect(shownAt).toBeGreaterThan(0)
  await isAtRest()
})

it('changes the page at once when another sweep begins', async () => {
  const { screen, show } = await openSteps()
  sweepTo(() => show(1), { snap: 60_000 })
  expect(sweepTo(() => show(2))).toBe(true)
  expect(show.mock.calls).toEqual([[1]])
  await expect.element(screen.getByRole('heading')).toHaveTextContent('Step 2')
  expect(show).toHaveBeenCalledTimes(2)
  await isAtRest()
})

it('keeps an element above the sweep, which shrinks with the page and then is as before', async () => {
  const { show } = await openSteps()
  const keep = document.querySelector('button')!
  sweepTo(() => show(1), { keep, sink: 1 })
  await soon(() => getComputedStyle(keep).viewTransitionName).toBe('sweep-keep')
  expect(Number(/^scale\((.+)\)$/.exec(keep.style.transform)?.[1])).toBeLessThan(0.9)
  await isAtRest()
  expect([keep.style.transform, keep.hasAttribute('data-sweep-kept')]).toEqual(['', false])
})

it('uncovers the new page with a soft edge behind the band', async () => {
  const { screen, show } = await openSteps()
  sweepTo(() => show(1), { look: 'band', run: 3000 })
  const maskOfOldPage = () => getComputedStyle(root, '::view-transition-old(root)').maskPosition
  await soon(() => getComputedStyle(root, '::view-transition-old(root)').maskImage).toMatch(/^url/)
  const before = Number.parseFloat(maskOfOldPage().split(' ')[1]!)
  await soon(() => Number.parseFloat(maskOfOldPage().split(' ')[1]!) < before - 50).toBe(true)
  await isAtRest()
  await expect.element(screen.getByRole('heading')).toHaveTextContent('Step 1')
})

it('plays no sweep where the page can not be drawn', async () => {
  const { show } = await openSteps()
  vi.spyOn(document, 'hidden', 'get').mockReturnValueOnce(true)
  expect(sweepTo(() => show(1))).toBe(false)
  expect(show).not.toHaveBeenCalled()
})
