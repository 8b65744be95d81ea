/*
 * Opens the time picker at two heights of the page, and checks that its panel does not move and
 * that a turn of the wheel is saved. `Quiet` plays the owner: it keeps the time, passes it back
 * down and reports each change to the spy.
 */
import '../../../shared/theme.css'
import { useState } from 'react'
import { expect, it, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { soon } from '../../../../../tests/soon.testing.ts'
import { TimeSelect } from './time-select.tsx'

const panel = () => document.querySelector<HTMLElement>('[data-glass-popup]')
const hours = () => panel()!.querySelector('[data-type="hour"]')!.parentElement!
const nextFrame = () => new Promise(requestAnimationFrame)

function Quiet({ onChange, top }: { onChange(time: string): void; top: string }) {
  const [time, setTime] = useState('07:30')
  return (
    <div style={{ position: 'fixed', top, left: 100 }}>
      <TimeSelect
        label="From"
        value={time}
        onChange={(next) => {
          setTime(next)
          onChange(next)
        }}
      />
    </div>
  )
}

it.each([
  { place: 'in the middle of the page', top: '50%' },
  { place: 'at the lower edge', top: 'calc(100% - 30px)' },
])('stands still $place and saves the hour that the wheel turned to', async ({ top }) => {
  const saved = vi.fn()
  await render(<Quiet onChange={saved} top={top} />)
  await userEvent.click(document.querySelector('button')!)
  await soon(() => panel()?.querySelector('[data-type="hour"]')).toBeTruthy()
  // Movement is measured only once the panel is taller than 120 pixels, so that its growth on
  // opening is not counted.
  await soon(() => panel()!.offsetHeight > 120).toBe(true)
  // A set keeps each distinct top edge once, so twelve frames at one place leave a size of 1.
  const places = new Set<number>()
  for (let i = 0; i < 12; i += 1) {
    places.add(panel()!.getBoundingClientRect().top)
    await nextFrame()
  }
  expect(places.size).toBe(1)
  // In the second case the button starts 30 pixels above the lower edge, so a panel that simply
  // hung below it would fail here.
  expect(panel()!.getBoundingClientRect().bottom).toBeLessThanOrEqual(innerHeight)

  // 64 pixels turn the drum by two hours, from 07 to 09, and leave the minutes at 30.
  hours().dispatchEvent(new WheelEvent('wheel', { deltaY: 64, bubbles: true, cancelable: true }))
  await userEvent.keyboard('{Escape}')
  await soon(panel).toBeNull()
  expect(saved).toHaveBeenLastCalledWith('09:30')
})
