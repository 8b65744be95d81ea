import '../../../shared/theme.css'
import { expect, it, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { soon } from '../../../../../tests/soon.testing.ts'
import { Input, InputClear, InputGroup } from './input.tsx'

const clear = () => document.querySelector<HTMLElement>('[data-slot="input-clear"]')

it('clears its input while there is something to clear', async () => {
  const onValueChange = vi.fn()
  const group = (readOnly: boolean) => (
    <InputGroup>
      <svg aria-hidden="true" width="20" height="20" />
      <Input aria-label="Search" readOnly={readOnly} onValueChange={onValueChange} />
      <InputClear />
    </InputGroup>
  )
  const view = await render(group(false))
  const input = document.querySelector('input')!
  expect(clear()).toBeNull()
  await userEvent.click(document.querySelector('svg')!)
  expect(document.activeElement).toBe(input)
  await userEvent.keyboard('mail')
  await soon(clear).not.toBeNull()
  await view.rerender(group(true))
  expect(clear()).toBeNull()
  await view.rerender(group(false))

  await userEvent.click(clear()!)
  expect(input.value).toBe('')
  expect(document.activeElement).toBe(input)
  expect(onValueChange).toHaveBeenLastCalledWith(
    '',
    expect.objectContaining({ reason: 'clear-press', source: 'mouse' }),
  )
  expect(clear()).toBeNull()
})
