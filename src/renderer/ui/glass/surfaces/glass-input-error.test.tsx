/*
 * Takes a required field through two failed submits and a correction. It checks that the pills
 * replace each other, that the text below doesn't move and that the input is described by the
 * message.
 */
import '../../../shared/theme.css'
import { expect, it, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { soon } from '../../../../../tests/soon.testing.ts'
import { Field, FieldLabel } from '../../kit/forms/field.tsx'
import { Input } from '../../kit/forms/input.tsx'
import { GlassInputError } from './glass-input-error.tsx'

const form = () => document.querySelector('form')!
/**
 * Finds only the visual pills. The text that describes the input lies outside this hidden wrapper.
 */
const pills = () => [...document.querySelectorAll('[aria-hidden="true"] > div')]

const shown = vi.fn()

it('shows one pill for each failed submit, until the field is right', async () => {
  await render(
    <form onSubmit={(event) => event.preventDefault()}>
      <Field>
        <FieldLabel>Name</FieldLabel>
        <Input required />
        <GlassInputError hideAfter={0} onShownChange={shown}>
          Enter your name.
        </GlassInputError>
      </Field>
      <p>Below</p>
    </form>,
  )
  const below = () => document.querySelector('p:last-child')!.getBoundingClientRect().top
  const top = below()
  // `requestSubmit` validates the form as a submit button does, so the empty input fires
  // `invalid`. `submit` would skip that.
  form().requestSubmit()
  await soon(() => pills().map((pill) => pill.textContent)).toEqual(['Enter your name.'])
  expect(below()).toBe(top)
  const input = document.querySelector('input')!
  const described = input.getAttribute('aria-describedby')!
  expect(document.getElementById(described)!.textContent).toBe('Enter your name.')

  const [first] = pills()
  // Failures within 150 ms count as one, so a submit without this wait could be ignored.
  await new Promise((resolve) => setTimeout(resolve, 200))
  form().requestSubmit()
  // The old pill stays in the DOM while it leaves, so both the count and the identity are checked.
  await soon(() => pills().length === 1 && pills()[0] !== first).toBe(true)
  await userEvent.fill(input, 'Ada')
  await soon(pills).toEqual([])
  // The second pill took over from the first without a gap, so two pills give only one `true`.
  expect(shown.mock.calls).toEqual([[true], [false]])
})
