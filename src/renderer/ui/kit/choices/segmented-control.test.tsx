/*
 * Renders a three-segment control in a real browser and reads back what the indicator element
 * receives: the direction of the last change as a data attribute, and the chosen segment's box as
 * custom properties. The helpers query the whole document on each call, so they see the current
 * elements after a rerender. Checks that may run ahead of a new measurement are polled with soon.
 */
import { expect, it } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { soon } from '../../../../../tests/soon.testing.ts'
import { SegmentedControl, SegmentedControlIndicator, SegmentedControlItem } from './segmented-control.tsx'

const indicator = () => document.querySelector<HTMLElement>('[role="presentation"]')!
const segments = () => [...document.querySelectorAll<HTMLElement>('[role="radio"]')]
const direction = () => indicator().dataset.activationDirection
const measure = (name: string) =>
  Number.parseFloat(indicator().style.getPropertyValue(`--segmented-control-indicator-${name}`))

const Views = ({ first = 'A', ...props }: { first?: string; dir?: string; loop?: boolean }) => (
  <SegmentedControl
    aria-label="View"
    style={{ display: 'inline-flex', padding: 3, border: '2px solid' }}
    {...props}
  >
    <SegmentedControlIndicator />
    {[first, 'B', 'C'].map((label, i) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: the segments keep their places
      <SegmentedControlItem key={i} value={String(i)} style={{ width: label.length * 20.5 }}>
        {label}
      </SegmentedControlItem>
    ))}
  </SegmentedControl>
)

it.each([
  { dir: 'ltr', there: 'right', back: 'left' },
  { dir: 'rtl', there: 'left', back: 'right' },
])('tells where the choice moved in a page that is read $dir', async ({ dir, there, back }) => {
  await render(<Views dir={dir} />)
  const [first, , last] = segments()
  // Nothing is chosen yet, so the property is missing and parsing its empty text gives NaN.
  expect([direction(), measure('left')]).toEqual(['none', Number.NaN])
  await userEvent.click(first!)
  // A first choice has no earlier segment to move from, so the direction stays none.
  expect(direction()).toBe('none')
  await userEvent.click(last!)
  expect(direction()).toBe(there)
  await userEvent.click(first!)
  expect(direction()).toBe(back)
})

it('gives the indicator the box of the chosen segment before transforms, also after a label has changed', async () => {
  const scaled = (first: string) => (
    <div style={{ scale: '0.5' }}>
      <Views first={first} />
    </div>
  )
  const view = await render(scaled('A'))
  await userEvent.click(segments()[1]!)
  // The left edge is 3 of padding plus one segment of 20.5; the 2px border doesn't count, and the
  // halved scale must not show.
  await soon(() => [measure('left'), measure('top'), measure('width')]).toEqual([23.5, 3, 20.5])
  await view.rerender(scaled('AAA'))
  // Three letters make the first segment 61.5 wide, and 3 + 61.5 = 64.5.
  await soon(() => measure('left')).toBe(64.5)
})

it.each([
  { loop: true, expected: '0' },
  { loop: false, expected: '2' },
])('goes to $expected with the arrow at the last segment, with loop=$loop', async ({ loop, expected }) => {
  await render(<Views loop={loop} />)
  await userEvent.click(segments()[2]!)
  await userEvent.keyboard('{ArrowRight}')
  expect(segments().findIndex((el) => el.ariaChecked === 'true')).toBe(Number(expected))
})
