/*
 * Mounts the switch in a real browser and checks it from three sides: what a form sends, resets
 * and validates, what the page is asked when it holds the state, and what a controller or a press
 * can do while the switch is locked. State is read from `aria-checked` and from `FormData`, so
 * both the button and its hidden checkbox are covered.
 */
import { useState } from 'react'
import { expect, it, type Mock, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { soon } from '../../../../../tests/soon.testing.ts'
import { BareSwitch } from './switch.tsx'
import { createSwitchController } from './switch-primitive.ts'

const control = () => document.querySelector<HTMLElement>('[role="switch"]')!
const form = () => document.querySelector('form')!
/**
 * Null while the switch is off, because an unchecked checkbox has no entry in the form data.
 */
const sent = () => new FormData(form()).get('sounds')

it('is sent like a checkbox, returns to its default on a reset, and sends the form on Enter without toggling', async () => {
  const onSubmit = vi.fn((event: { preventDefault(): void }) => event.preventDefault())
  const onInput = vi.fn()
  await render(
    <form onSubmit={onSubmit} onInput={onInput}>
      <BareSwitch name="sounds" value="yes" aria-label="Sounds" defaultChecked />
      <button type="submit">Save</button>
    </form>,
  )
  expect(sent()).toBe('yes')
  await userEvent.click(control())
  expect(sent()).toBeNull()
  expect(onInput).toHaveBeenCalledTimes(1)
  await userEvent.keyboard(' ')
  expect(control().ariaChecked).toBe('true')
  // Space turns the switch off again and Enter sends the form. Had Enter toggled as well, the
  // state below would be "true".
  await userEvent.keyboard(' {Enter}')
  expect(onSubmit).toHaveBeenCalledTimes(1)
  expect(control().ariaChecked).toBe('false')
  form().reset()
  await soon(sent).toBe('yes')
})

/** Takes over only the second change that the switch asks for. */
function SecondTime({ asked }: { asked: Mock }) {
  const [isOn, setOn] = useState(false)
  return (
    <BareSwitch
      aria-label="Sounds"
      checked={isOn}
      onCheckedChange={(next) => {
        asked(next)
        // The call is recorded first, so the count includes it: at the first press it is 1 and
        // `isOn` stays false, at the second it is 2 and the value is taken.
        if (asked.mock.calls.length > 1) setOn(next)
      }}
    />
  )
}

it('shows what the page passes, and asks once for each press', async () => {
  const asked = vi.fn()
  await render(<SecondTime asked={asked} />)
  await userEvent.click(control())
  expect(control().ariaChecked).toBe('false')
  await userEvent.click(control())
  expect(control().ariaChecked).toBe('true')
  // Both requests are for true, since the refused first press left the switch off.
  expect(asked.mock.calls).toEqual([[true], [true]])
})

it('is toggled through its controller, unless it is read-only', async () => {
  const controller = createSwitchController()
  const view = await render(<BareSwitch aria-label="Sounds" controller={controller} />)
  expect(controller.toggle()).toBe(true)
  await soon(() => control().ariaChecked).toBe('true')
  await view.rerender(<BareSwitch aria-label="Sounds" controller={controller} readOnly />)
  expect([controller.setChecked(false), controller.getChecked()]).toEqual([false, true])
})

// The first two rows have no native `disabled` attribute, so the click reaches the switch and its
// own guard must refuse it. In the fieldset the browser disables the button itself.
it.each([
  ['disabled', <BareSwitch key="a" disabled focusableWhenDisabled />],
  ['read-only', <BareSwitch key="b" readOnly />],
  [
    'in a disabled fieldset',
    <fieldset key="c" disabled>
      <BareSwitch />
    </fieldset>,
  ],
])('ignores presses while it is %s', async (_, content) => {
  await render(content)
  control().click()
  expect(control().ariaChecked).toBe('false')
})

it('makes its form invalid while it is required and off', async () => {
  await render(
    <form>
      <BareSwitch required />
    </form>,
  )
  // The validity comes from the hidden checkbox, as a button of type "button" takes no part in
  // validation. The check after the press doesn't wait, so the checkbox has to follow at once.
  expect(form().checkValidity()).toBe(false)
  control().click()
  expect(form().checkValidity()).toBe(true)
})
