/*
 * Mounts real field trees in a browser and checks names, descriptions, errors, disabled state and
 * the caret through the DOM alone. Each test renders, acts through real clicks and keys or a
 * rerender, then reads the document again. Results that settle after the action are awaited with
 * `soon`, while plain `expect` lines demand that the result is already there. The queries take the
 * first match in the whole document, so the order of fields in a tree matters.
 */
import { type ReactNode, useState } from 'react'
import { expect, it, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { soon } from '../../../../../tests/soon.testing.ts'
import { Field, FieldDescription, FieldError, FieldLabel } from './field.tsx'
import { Input } from './input.tsx'

/**
 * The `!` only quiets the type checker. A missing element still gives null, so a caller that waits
 * for one to appear needs `?.`.
 */
const one = <T extends HTMLElement = HTMLElement>(selector: string) => document.querySelector<T>(selector)!
const error = () => document.querySelector('[data-slot="field-error"]')?.textContent
/**
 * Resolves the ids in attribute order, so the assertions check the order of the texts too. An id
 * without an element shows up as undefined in the list.
 */
const namedBy = (el: Element, attribute: string) =>
  el
    .getAttribute(attribute)
    ?.split(' ')
    .map((id) => document.getElementById(id)?.textContent)

/**
 * Cancelling the submit keeps the test page from navigating away.
 */
function Form({ children }: { children: ReactNode }) {
  return (
    <form onSubmit={(event) => event.preventDefault()}>
      {children}
      <button type="submit">Send</button>
      <button type="reset">Reset</button>
    </form>
  )
}

it('names and describes a control, and keeps what its author wrote', async () => {
  await render(
    <Field name="email">
      <FieldLabel>Email</FieldLabel>
      <span id="own">Yours</span>
      <input aria-describedby="own" />
      <FieldDescription>For receipts</FieldDescription>
    </Field>,
  )
  const input = one<HTMLInputElement>('input')
  // The author's own id stays in front, and the field adds its description behind it.
  await soon(() => namedBy(input, 'aria-describedby')).toEqual(['Yours', 'For receipts'])
  expect(namedBy(input, 'aria-labelledby')).toEqual(['Email'])
  expect(input.name).toBe('email')
  one('label').click()
  expect(document.activeElement).toBe(input)
})

it('says nothing about an empty required field until the form is sent, then shows the fault and focuses it', async () => {
  await render(
    <Form>
      <Field>
        <FieldLabel>Name</FieldLabel>
        <Input required />
        <FieldError match="valueMissing">Enter a name</FieldError>
      </Field>
      <Field>
        <FieldLabel>Email</FieldLabel>
        <Input required type="email" />
        <FieldError />
      </Field>
    </Form>,
  )
  await userEvent.click(one('input'))
  await userEvent.tab()
  // Visiting a required field and leaving it empty is not enough to show an error.
  expect(error()).toBeUndefined()

  await userEvent.click(one('[type="submit"]'))
  await soon(error).toBe('Enter a name')
  expect(document.activeElement).toBe(one('input'))
  expect(one('input').ariaInvalid).toBe('true')
  expect(one('input').dataset).toMatchObject({ invalid: '', focused: '', required: '' })
  await soon(() => namedBy(one('input'), 'aria-describedby')).toEqual(['Enter a name'])
  // Both fields are at fault and both show it, although only the first one takes the focus.
  expect(document.querySelectorAll('[data-slot="field-error"]')).toHaveLength(2)

  // Needs no click first, because the failed submit has left the focus in this input.
  await userEvent.keyboard('Ada')
  await soon(() => one('input').ariaInvalid).toBeNull()
  one('[type="reset"]').click()
  // The first match is undefined only when no error is left, so this covers the email field as
  // well.
  await soon(error).toBeUndefined()
  expect(one<HTMLInputElement>('input').value).toBe('')
})

it('follows the page’s own verdict at once, and announces the error', async () => {
  const tree = (invalid?: boolean) => (
    <Field invalid={invalid}>
      <FieldLabel>Code</FieldLabel>
      <Input />
      <FieldError>This code has expired</FieldError>
    </Field>
  )
  const view = await render(tree(false))
  expect(error()).toBeUndefined()
  // Lets a task pass, so that the new verdict arrives as a change of its own after mounting.
  await new Promise((resolve) => setTimeout(resolve))
  await view.rerender(tree(true))
  await soon(error).toBe('This code has expired')
  await soon(() => one('[role="status"]')?.textContent).toBe('This code has expired')
})

it('disables the control in a disabled field, and follows a disabled fieldset', async () => {
  // Exactly one of the two is disabled at a time: the field for `true`, the fieldset around it for
  // `false`.
  const tree = (disabled: boolean) => (
    <fieldset disabled={!disabled}>
      <Field disabled={disabled}>
        <Input />
      </Field>
    </fieldset>
  )
  const view = await render(tree(true))
  expect(one<HTMLInputElement>('input').disabled).toBe(true)
  await view.rerender(tree(false))
  // The `disabled` property mirrors the input's own attribute and stays false inside a disabled
  // fieldset. Only the field's data attribute shows that the fieldset was noticed.
  expect(one<HTMLInputElement>('input').disabled).toBe(false)
  await soon(() => one('[data-slot="field"]').dataset.disabled).toBe('')
})

it('clicks a switch for its label', async () => {
  const onClick = vi.fn()
  await render(
    <Field>
      <FieldLabel>Sounds</FieldLabel>
      <button type="button" role="switch" aria-checked="false" onClick={onClick} />
    </Field>,
  )
  await soon(() => namedBy(one('[role="switch"]'), 'aria-labelledby')).toEqual(['Sounds'])
  one('label').click()
  // Exactly one click must arrive, so the label may not activate the button a second time.
  expect(onClick).toHaveBeenCalledTimes(1)
})

/**
 * Answers typing with a text that differs from what the browser shows: "AxB" comes back as "AXB",
 * and the input has to be rewritten.
 */
function Uppercase() {
  const [value, setValue] = useState('AB')
  return <Input value={value} onValueChange={(next) => setValue(next.toUpperCase())} />
}

it.each([
  { name: 'ignores it', input: <Input value="ab" />, shown: 'ab', caret: 1 },
  {
    name: 'refuses it',
    input: <Input defaultValue="ab" onValueChange={(_, { cancel }) => cancel()} />,
    shown: 'ab',
    caret: 1,
  },
  { name: 'changes it', input: <Uppercase />, shown: 'AXB', caret: 2 },
])('keeps the caret in place when the page $name', async ({ input, shown, caret }) => {
  await render(input)
  const el = one<HTMLInputElement>('input')
  el.focus()
  el.setSelectionRange(1, 1)
  await userEvent.keyboard('x')
  // Typing at 1 moves the caret to 2. Going back from "axb" to "ab" drops one character, so the
  // caret returns to 2 - 1 = 1. "AXB" is as long as "AxB", so it stays at 2.
  await soon(() => [el.value, el.selectionStart]).toEqual([shown, caret])
})

it.each([
  { name: 'behind what the page adds to the text', caret: 2, after: 5 },
  { name: 'within the text', caret: 1, after: 1 },
])('keeps a caret $name', async ({ caret, after }) => {
  const view = await render(<Input value="ab" onValueChange={() => {}} />)
  const el = one<HTMLInputElement>('input')
  el.focus()
  el.setSelectionRange(caret, caret)
  await view.rerender(<Input value="ab cd" onValueChange={() => {}} />)
  // Caret 2 is the end of "ab" and moves to the new end, 5. Caret 1 is inside the text and stays.
  await soon(() => [el.value, el.selectionStart]).toEqual(['ab cd', after])
})
