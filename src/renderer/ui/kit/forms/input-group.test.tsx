/*
 * Checks when the clear button of an input group appears, what pressing it does, and how an input
 * follows scripts and a controller. The button is there only while the field has text and can be
 * edited, so the tests change one of these at a time and wait for it to come or go. The same group
 * is tried around the kit's input and around a plain one.
 */
import '../../../shared/theme.css'
import { expect, it, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { soon } from '../../../../../tests/soon.testing.ts'
import { Input, InputClear, InputGroup } from './input.tsx'
import { createInputController } from './input-primitive.ts'

const clear = () => document.querySelector<HTMLElement>('[data-slot="input-clear"]')

it('clears its input while there is something to clear', async () => {
  const onValueChange = vi.fn()
  // A click on the icon would otherwise focus the nearest focusable ancestor, this div. The
  // wrapper proves that the group sends the focus to the input.
  const group = (readOnly: boolean) => (
    // As in a dialog.
    <div tabIndex={-1}>
      <InputGroup>
        <svg aria-hidden="true" width="20" height="20" />
        <Input aria-label="Search" readOnly={readOnly} onValueChange={onValueChange} />
        <InputClear />
      </InputGroup>
    </div>
  )
  const view = await render(group(false))
  const input = document.querySelector('input')!
  expect(clear()).toBeNull()
  await userEvent.click(document.querySelector('svg')!)
  expect(document.activeElement).toBe(input)
  await userEvent.keyboard('mail')
  await soon(clear).not.toBeNull()
  // The text "mail" stays, so read-only alone must hide the button.
  await view.rerender(group(true))
  await soon(clear).toBeNull()
  await view.rerender(group(false))
  await soon(clear).not.toBeNull()

  await userEvent.click(clear()!)
  expect(input.value).toBe('')
  expect(document.activeElement).toBe(input)
  expect(onValueChange).toHaveBeenLastCalledWith(
    '',
    expect.objectContaining({ reason: 'clear-press', source: 'mouse' }),
  )
  await soon(clear).toBeNull()
})

it('follows a plain text field, what scripts write into it, and its fieldset', async () => {
  const group = (disabled: boolean) => (
    <fieldset disabled={disabled}>
      <InputGroup>
        <input aria-label="Search" />
        <InputClear />
      </InputGroup>
    </fieldset>
  )
  const view = await render(group(false))
  const input = document.querySelector('input')!
  // A script's write fires no input event, so the group has to notice the value itself.
  input.value = 'mail'
  await soon(clear).not.toBeNull()
  await view.rerender(group(true))
  await soon(clear).toBeNull()
  expect(document.querySelector<HTMLElement>('[data-slot="input-group"]')!.dataset.disabled).toBe('')
  await view.rerender(group(false))
  await soon(clear).not.toBeNull()
  await userEvent.click(clear()!)
  expect(input.value).toBe('')
})

it('takes what scripts write, and is driven by a controller', async () => {
  const controller = createInputController()
  await render(<Input aria-label="Search" defaultValue="a" controller={controller} />)
  const input = document.querySelector('input')!
  input.value = 'b'
  // Read without waiting: the controller knows a written value at once.
  expect(controller.getValue()).toBe('b')
  // True means that the change was accepted, as no handler here cancels it.
  expect(controller.setValue('c')).toBe(true)
  expect(input.value).toBe('c')
  controller.clear()
  controller.focus()
  expect([input.value, document.activeElement]).toEqual(['', input])
})
