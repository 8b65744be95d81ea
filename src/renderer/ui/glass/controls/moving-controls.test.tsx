/*
 * Checks the controls whose chosen part moves: the tabs with their lens, and a slider with two
 * thumbs. `Tabs` and `Range` hold the value in state, as a page would, so that a choice comes back
 * as a new render. Drags are made-up pointer events in which the coordinates matter, while clicks
 * and keys come from `userEvent`.
 */
import '../../../shared/theme.css'
import { useState } from 'react'
import { expect, it, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { soon } from '../../../../../tests/soon.testing.ts'
import { Slider } from '../../kit/choices/slider.tsx'
import { GlassTabs } from './glass-tabs.tsx'

const changed = vi.fn()

function Tabs() {
  const [value, setValue] = useState('a')
  const options = ['a', 'b', 'c'].map((each) => ({ value: each, label: `Tab ${each}` }))
  return <GlassTabs aria-label="Tabs" options={options} value={value} onValueChange={setValue} />
}

/**
 * Both thumbs start at 20, so their place can't tell which one is meant.
 */
function Range() {
  const [value, setValue] = useState<readonly number[]>([20, 20])
  return (
    <div style={{ width: 418 }}>
      <Slider thumbLabels={['From', 'To']} value={value} onValueChange={setValue} onValueCommit={changed} />
    </div>
  )
}

const chosen = () => document.querySelector('[aria-checked="true"]')!.textContent
const isMoving = () => document.querySelector('[data-glass-moving]') !== null

it('slides a lens to the chosen tab, which then has the highlight', async () => {
  await render(<Tabs />)
  const [, , last] = document.querySelectorAll('[role="radio"]')
  await soon(isMoving).toBe(false)
  const moved = vi.fn()
  // The lens may come and go between two looks of `soon`, so an observer notes that it moved at
  // all.
  const observer = new MutationObserver(moved)
  observer.observe(document, { subtree: true, attributeFilter: ['data-glass-moving'] })
  await userEvent.click(last!)
  // Both parts are needed: without the first, this would be true before the lens has set out.
  await soon(() => moved.mock.calls.length > 0 && !isMoving()).toBe(true)
  observer.disconnect()
  const highlight = document.querySelector('[role="radiogroup"] > span')!.getBoundingClientRect()
  // With 0 digits, `toBeCloseTo` allows a difference of less than half a pixel.
  expect(highlight.left).toBeCloseTo(last!.getBoundingClientRect().left, 0)
  const [first] = document.querySelectorAll('[role="radio"]')
  // The last tab has the focus from the click, so the arrow goes round to the first one.
  await userEvent.keyboard('{ArrowRight}')
  expect(chosen()).toBe('Tab a')
  // A key moves the highlight without a way there.
  const left = document.querySelector('[role="radiogroup"] > span')!.getBoundingClientRect().left
  expect(left).toBeCloseTo(first!.getBoundingClientRect().left, 0)
  expect(isMoving()).toBe(false)
})

it('chooses the tab that the highlight is dragged to', async () => {
  await render(<Tabs />)
  const [first, , last] = document.querySelectorAll('[role="radio"]')
  const point = (type: string, tab: Element) => {
    const { left, top } = tab.getBoundingClientRect()
    const init = { bubbles: true, button: 0, clientX: left + 20, clientY: top + 10 }
    // Each event goes to the first tab, whatever tab its coordinates are over. The lens listens
    // for moves on the document and works from the coordinates.
    first!.dispatchEvent(new PointerEvent(type, init))
  }
  point('pointerdown', first!)
  point('pointermove', last!)
  // No click is sent here. The lens clicks the tab nearest to the last move when the pointer is
  // let go.
  point('pointerup', last!)
  await soon(chosen).toBe('Tab c')
})

it('appears on another tab that is held, and can be dragged on from there', async () => {
  await render(<Tabs />)
  const [, second, last] = document.querySelectorAll('[role="radio"]')
  const point = (type: string, tab: Element) => {
    const { left, top } = tab.getBoundingClientRect()
    const init = { bubbles: true, button: 0, clientX: left + 20, clientY: top + 10 }
    second!.dispatchEvent(new PointerEvent(type, init))
  }
  point('pointerdown', second!)
  // The pointer rests on a tab that isn't chosen, so the lens appears only after the hold time of
  // 350 ms. The choice stays as it was until the release.
  await soon(isMoving).toBe(true)
  expect(chosen()).toBe('Tab a')
  point('pointermove', last!)
  point('pointerup', last!)
  await soon(chosen).toBe('Tab c')
})

it('keeps the highlight under the chosen tab when the tabs change, and has none without a choice', async () => {
  const tabs = (values: string[]) => (
    <GlassTabs
      options={values.map((value) => ({ value, label: value }))}
      value="a"
      onValueChange={() => {}}
    />
  )
  const view = await render(tabs(['a', 'b']))
  const highlight = document.querySelector('[role="radiogroup"] > span')!
  // Zero when the highlight starts where the chosen tab does, to the nearest pixel.
  const offset = () => {
    const tab = document.querySelector('[aria-checked="true"]')!
    return Math.round(tab.getBoundingClientRect().left - highlight.getBoundingClientRect().left)
  }
  await soon(offset).toBe(0)
  await view.rerender(tabs(['b', 'a']))
  await soon(offset).toBe(0)
  // No tab has the value "a" any more, so nothing is checked and the highlight must not be seen.
  await view.rerender(tabs(['b', 'c']))
  expect(highlight.checkVisibility()).toBe(false)
})

it('lets the direction of a drag choose between two thumbs in one place, and commits once', async () => {
  await render(<Range />)
  const thumbs = document.querySelectorAll<HTMLElement>('[data-index]')
  const inputs = () => [...document.querySelectorAll('input')].map(({ valueAsNumber }) => valueAsNumber)
  const { left, top, width } = document.querySelector('[data-slot="slider"]')!.getBoundingClientRect()
  // Turns a value from 0 to 100 into a place along the slider: at a width of 400 px, 10 is 40 px
  // from the left. The event goes to the second thumb in any case.
  const at = (value: number, type: string) =>
    thumbs[1]!.dispatchEvent(
      new PointerEvent(type, {
        bubbles: true,
        cancelable: true,
        pointerId: 1,
        pointerType: 'mouse',
        buttons: 1,
        clientX: left + (width * value) / 100,
        clientY: top + 10,
      }),
    )
  // A pointer that the page made up can't be captured.
  vi.spyOn(Element.prototype, 'setPointerCapture').mockImplementation(() => {})
  at(20, 'pointerdown')
  // The second thumb was pressed, but a move to the left can only lower the first one if the order
  // is to hold, which gives 10 and 20.
  at(10, 'pointermove')
  await soon(inputs).toEqual([10, 20])
  at(10, 'pointerup')
  // The whole list is compared, so a second commit would fail here as well.
  expect(changed.mock.calls.map(([value]) => value)).toEqual([[10, 20]])
  // The focus has to be on the thumb that moved, not on the one that was pressed, since the key
  // below acts on it.
  expect(document.activeElement!.ariaLabel).toBe('From')
  await userEvent.keyboard('{Shift>}{ArrowRight}{/Shift}')
  // The step of 10 takes the first thumb from 10 to exactly the place of the second, which stays
  // at 20.
  await soon(inputs).toEqual([20, 20])
})
