/*
 * Runs radio groups in a browser page and checks what a user or a form would notice: focus,
 * checked choice, tab stop, submitted value and marks. The helpers read all of this from the DOM
 * by role, ARIA attribute and text, so the tests don't depend on how the group keeps its state.
 * The tab stop is settled in a microtask after choices join or leave, which is why it is mostly
 * awaited through `soon` before a test goes on.
 */
import { useState } from 'react'
import { expect, it, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { soon } from '../../../../../tests/soon.testing.ts'
import { Radio, RadioGroup, type RadioGroupProps, RadioIndicator } from './radio-group.tsx'
import { createRadioGroupController } from './radio-group-primitive.ts'

/**
 * Compares the whole text, so that `L` doesn't find `XL`. The `!` checks nothing at run time: an
 * unknown name gives undefined.
 */
const radio = (name: string) =>
  [...document.querySelectorAll<HTMLElement>('[role="radio"]')].find(
    ({ textContent }) => textContent === name,
  )!
const focused = () => document.activeElement!.textContent
const checked = () => document.querySelector('[aria-checked="true"]')?.textContent
/**
 * A list and not one name, so that a group with two tab stops, or with none, fails the comparison.
 */
const stops = () => [...document.querySelectorAll('[role="radio"][tabindex="0"]')].map((el) => el.textContent)

/**
 * Shared by all tests in which `Sizes` is rendered, so a test that looks at the calls has to clear
 * it first.
 */
const rendered = vi.fn()

/** Three choices, the second of which is disabled on request. */
const Sizes = ({ without, ...props }: RadioGroupProps & { without?: string }) => (
  <RadioGroup aria-label="Size" {...props}>
    {['S', 'M', 'L'].map((size) => (
      <Radio key={size} value={size} disabled={size === without}>
        {(state) => {
          rendered(size, state.checked)
          return size
        }}
      </Radio>
    ))}
  </RadioGroup>
)

it('moves the focus and the choice with the arrows, past disabled choices and around the ends', async () => {
  const changed = vi.fn()
  await render(<Sizes without="M" onValueChange={(value) => changed(value)} />)
  await soon(stops).toEqual(['S'])
  await userEvent.keyboard('{Tab}')
  // Tab alone checks nothing; the choice follows the focus only once a key moves it.
  expect([focused(), checked()]).toEqual(['S', undefined])
  // With M disabled, Right goes from S to L, Down wraps to S, Left wraps to L, Home goes to S and
  // End to L.
  for (const key of ['ArrowRight', 'ArrowDown', 'ArrowLeft', 'Home', 'End'])
    await userEvent.keyboard(`{${key}}`)
  expect(changed.mock.calls.flat()).toEqual(['L', 'S', 'L', 'S', 'L'])
  expect([focused(), checked(), stops()]).toEqual(['L', 'L', ['L']])
  // Without Control this key would move from L to S.
  await userEvent.keyboard('{Control>}{ArrowLeft}{/Control}')
  expect(focused()).toBe('L')
})

it('swaps the horizontal arrows in a page that is read from right to left', async () => {
  await render(<Sizes dir="rtl" defaultValue="S" />)
  radio('S').focus()
  // In a right-to-left page the left arrow is the step forward, so S leads to M. Read from left to
  // right, it would wrap to L.
  await userEvent.keyboard('{ArrowLeft}')
  expect(checked()).toBe('M')
})

it('leaves the keys to a group that brings its own', async () => {
  // Down skips a choice: from S at index 0 to L at index 2. Undefined for other keys means that
  // they aren't the group's, so Right leaves S checked.
  const move = ({ key }: KeyboardEvent, from: string, keys: string[]) =>
    key === 'ArrowDown' ? keys[keys.indexOf(from) + 2] : undefined
  await render(<Sizes move={move} defaultValue="S" />)
  radio('S').focus()
  await userEvent.keyboard('{ArrowRight}')
  expect(checked()).toBe('S')
  await userEvent.keyboard('{ArrowDown}')
  expect([focused(), checked()]).toEqual(['L', 'L'])
})

it('renders only the two choices between which the value moves, and makes the new one the tab stop', async () => {
  await render(<Sizes defaultValue="S" />)
  await soon(stops).toEqual(['S'])
  // Cleared only after the tab stop has settled, so that the renders of mounting aren't counted.
  rendered.mockClear()
  radio('L').click()
  await soon(stops).toEqual(['L'])
  // Compared as sets, because a choice may render more than once. What matters is that M is
  // missing.
  expect(new Set(rendered.mock.calls.map(([size]) => size))).toEqual(new Set(['S', 'L']))
})

it('is sent, validated and reset as native radios are', async () => {
  const onSubmit = vi.fn((event: { preventDefault(): void }) => event.preventDefault())
  const tree = (defaultValue?: string) => (
    <form onSubmit={onSubmit}>
      <Sizes required name="size" defaultValue={defaultValue} />
    </form>
  )
  const view = await render(tree())
  const form = document.querySelector('form')!
  const sent = () => new FormData(form).get('size')
  // Unlike `submit()`, `requestSubmit()` validates first. Nothing is checked yet, so the submit
  // event doesn't come and the focus goes to the first choice.
  form.requestSubmit()
  expect(onSubmit).not.toHaveBeenCalled()
  expect(focused()).toBe('S')
  // Space checks S, which has the focus since the failed submit, and Enter then submits the form.
  await userEvent.keyboard(' {Enter}')
  expect(onSubmit).toHaveBeenCalledTimes(1)
  expect(sent()).toBe('S')
  // The group started without a default, so M after the reset shows that the latest default
  // counts.
  await view.rerender(tree('M'))
  form.reset()
  await soon(checked).toBe('M')
  expect(sent()).toBe('M')
})

it('makes its form invalid without a name, too, while nothing is checked', async () => {
  await render(
    <form>
      <Sizes required />
    </form>,
  )
  const form = document.querySelector('form')!
  // A group without a name adds nothing to the form's data, but `required` has to block the form
  // all the same.
  expect(form.checkValidity()).toBe(false)
  radio('M').click()
  expect(form.checkValidity()).toBe(true)
})

it.each([
  ['disabled', <Sizes key="a" disabled defaultValue="S" />],
  ['read-only', <Sizes key="b" readOnly defaultValue="S" />],
  [
    'in a disabled fieldset',
    <fieldset key="c" disabled>
      <Sizes defaultValue="S" />
    </fieldset>,
  ],
  ['a group with that choice disabled', <Sizes key="d" without="M" defaultValue="S" />],
])('ignores a press on a choice while it is %s', async (_, content) => {
  await render(content)
  // `force` skips the wait for the element to become enabled, which would never end here.
  await userEvent.click(radio('M'), { force: true })
  expect(checked()).toBe('S')
})

it('does not take the focus from a press on a choice or its label while the group is disabled', async () => {
  await render(
    <RadioGroup disabled>
      <label htmlFor="small">Small</label>
      <Radio id="small" value="S">
        S
      </Radio>
    </RadioGroup>,
  )
  await userEvent.click(radio('S'), { force: true })
  expect(document.activeElement).toBe(document.body)
  // A click on a label normally passes the focus to its control, so this path is checked apart
  // from the press on the choice itself.
  await userEvent.click(document.querySelector('label')!, { force: true })
  expect(document.activeElement).toBe(document.body)
})

/**
 * Keys are built from the index, so `rename` gives the same element a new value, M to XL.
 * `replace` changes every key, such as `false1` to `true1`, and so mounts new elements with the
 * same values.
 */
function Changing() {
  const [sizes, setSizes] = useState(['S', 'M', 'L'])
  const [isReplaced, setReplaced] = useState(false)
  return (
    <>
      <RadioGroup defaultValue="L">
        {sizes.map((size, i) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the element keeps its place while its value changes
          <Radio key={`${isReplaced}${i}`} value={size}>
            {size}
          </Radio>
        ))}
      </RadioGroup>
      <button type="button" onClick={() => setSizes(['S', 'XL', 'L'])}>
        rename
      </button>
      <button type="button" onClick={() => setReplaced(true)}>
        replace
      </button>
      <button type="button" onClick={() => setSizes(['S'])}>
        remove
      </button>
    </>
  )
}

it('keeps the focus on a choice whose value or element changes, and moves the tab stop when it is removed', async () => {
  await render(<Changing />)
  // A scripted `click()` doesn't focus the button, so the focus stays on the radio that the test
  // watches.
  const press = (name: string) =>
    [...document.querySelectorAll('button')].find(({ textContent }) => textContent === name)!.click()
  await soon(stops).toEqual(['L'])
  radio('M').focus()
  // The focus takes the tab stop along although L remains the checked choice.
  await soon(stops).toEqual(['M'])
  press('rename')
  await soon(stops).toEqual(['XL'])
  expect(focused()).toBe('XL')
  // The new element has the same text, so only the old one's leaving the page tells that the
  // replacement has happened.
  const before = radio('XL')
  press('replace')
  await soon(() => before.isConnected).toBe(false)
  await soon(focused).toBe('XL')
  // Nothing takes the place of XL, so the focus falls to the body, and the stop goes to S, the
  // only choice left.
  press('remove')
  await soon(stops).toEqual(['S'])
  expect(document.activeElement).toBe(document.body)
})

it('is set and focused through its controller', async () => {
  const controller = createRadioGroupController()
  await render(<Sizes controller={controller} />)
  expect(controller.setValue('M')).toBe(true)
  await soon(checked).toBe('M')
  // Focusing through the controller doesn't check: L gets the focus while M stays checked.
  controller.focus('L')
  expect([focused(), checked()]).toEqual(['L', 'M'])
})

it('keeps the mark of the last choice until it has animated out', async () => {
  // Pairs each mark with whether it is on its way out. The attribute counts by its presence,
  // whatever its value.
  const marks = () =>
    [...document.querySelectorAll<HTMLElement>('[data-slot="radio-group-indicator"]')].map(({ dataset }) => [
      dataset.mark,
      dataset.endingStyle !== undefined,
    ])
  await render(
    <RadioGroup aria-label="Size" defaultValue="S">
      {/* So slow that the mark stays until the test ends its animation. */}
      <style>
        {'[data-mark] { transition: opacity 1000s } [data-mark][data-ending-style] { opacity: 0 }'}
      </style>
      {['S', 'M'].map((size) => (
        <Radio key={size} value={size}>
          {size}
          <RadioIndicator value={size} data-mark={size} />
        </Radio>
      ))}
    </RadioGroup>,
  )
  expect(marks()).toEqual([['S', false]])
  // Only an element that has a computed style can transition away from it.
  expect(getComputedStyle(document.querySelector('[data-mark]')!).opacity).toBe('1')
  radio('M').click()
  await soon(marks).toEqual([
    ['S', true],
    ['M', false],
  ])
  // Jumps to the end of the 1000 s transition, after which the mark of S may go.
  for (const animation of document.getAnimations()) animation.finish()
  await soon(marks).toEqual([['M', false]])
})
