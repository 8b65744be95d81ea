/*
 * Drives the button in a real browser through the life of an action, through double clicks, and
 * through the ways of being disabled. Attributes and text are read from the rendered element,
 * while mocks count how often the action ran.
 */
import { useState } from 'react'
import { expect, it, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { soon } from '../../../../../tests/soon.testing.ts'
import { Button } from './button.tsx'

/**
 * Found by its slot, not its tag, because one case renders a link.
 */
const button = () => document.querySelector<HTMLElement>('[data-slot="button"]')!

it('runs a slow action once for two clicks, shows it as pending, and then its error', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const { promise, reject } = Promise.withResolvers<void>()
  const save = vi.fn(() => promise)
  await render(<Button onClick={save}>{({ error }) => (error ? String(error) : 'Save')}</Button>)

  button().click()
  // Nothing is awaited between the clicks, so the pending state must be in the store before the
  // first one returns, not only after a render.
  button().click()
  expect(save).toHaveBeenCalledTimes(1)
  await soon(() => button().ariaBusy).toBe('true')

  reject(new Error('offline'))
  await soon(() => button().textContent).toBe('Error: offline')
  expect(button().ariaBusy).toBeNull()

  // Only the next call resolves; the mock's usual promise stays rejected. A new press clears the
  // old error, so the label returns to "Save".
  save.mockResolvedValueOnce()
  button().click()
  await soon(() => button().textContent).toBe('Save')
})

// `aria-expanded` decides: without it both clicks of a double click count, and with false the
// second is dropped, as it would close what the first opened.
it.each([
  ['counts each of two quick clicks', undefined, 2],
  ['keeps what it has opened open at a double click', false, 1],
])('%s', async (_name, isExpanded, presses) => {
  const onClick = vi.fn()
  const props = { 'aria-expanded': isExpanded, onClick }
  await render(<Button {...props}>More</Button>)
  await userEvent.dblClick(button())
  expect(onClick).toHaveBeenCalledTimes(presses)
})

// In `attributes`, null means that the attribute must be absent and an empty string that it is
// there without a value. The focusable button and the link lack the native `disabled`, so the
// browser alone wouldn't stop their clicks.
it.each([
  {
    name: 'a disabled button',
    props: { disabled: true },
    attributes: { disabled: '', 'aria-disabled': null },
  },
  {
    name: 'a disabled button that stays focusable',
    props: { disabled: true, focusableWhenDisabled: true },
    attributes: { disabled: null, 'aria-disabled': 'true', tabindex: null },
  },
  {
    name: 'a disabled link',
    props: { disabled: true, render: <a href="#elsewhere">Go</a> },
    attributes: { disabled: null, 'aria-disabled': 'true', tabindex: '-1', type: null },
  },
])('refuses clicks on $name and marks it', async ({ props, attributes }) => {
  const onClick = vi.fn()
  const onSubmit = vi.fn((event: React.FormEvent) => event.preventDefault())
  await render(
    <form onSubmit={onSubmit}>
      <Button type="submit" onClick={onClick} {...props}>
        Go
      </Button>
    </form>,
  )
  for (const [name, value] of Object.entries(attributes))
    expect(button().getAttribute(name), name).toBe(value)
  button().click()
  expect(onClick).not.toHaveBeenCalled()
  // The button is a submit button, so a refused press must also keep its default action from
  // sending the form. The hash below shows the same for following the link.
  expect(onSubmit).not.toHaveBeenCalled()
  expect(location.hash).toBe('')
})

/**
 * Disables itself through its own action: the presses take the count from 0 to 2, and the render
 * after the second passes `disabled`.
 */
function DisabledAfterTwo({ onSource }: { onSource(source: string): void }) {
  const [count, setCount] = useState(0)
  const press = (_: unknown, { source }: { source: string }) => {
    onSource(source)
    setCount(count + 1)
  }
  return (
    <Button disabled={count === 2} onClick={press}>
      Go
    </Button>
  )
}

it('passes the source of a press, and follows a new `disabled` at once', async () => {
  const sources: string[] = []
  await render(<DisabledAfterTwo onSource={(source) => sources.push(source)} />)
  await userEvent.click(button())
  // Not every browser focuses a button on a click, so Enter needs the focus set here.
  button().focus()
  await userEvent.keyboard('{Enter}')
  expect(sources).toEqual(['mouse', 'keyboard'])
  // `:disabled` matches only the native attribute, and it is read without waiting.
  expect(button().matches(':disabled')).toBe(true)
})
