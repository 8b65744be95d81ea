/*
 * Checks how hidden inputs and segmented inputs take part in a native form, using plain DOM
 * without React. The forms are real, so submission, reset, label clicks and validation messages
 * come from the browser itself. Each binding returns a release, which the test calls at its end.
 */
import { expect, it, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { soon } from '../../../../../tests/soon.testing.ts'
import { createStore } from '../kernel/store.ts'
import { bindHiddenInput } from './hidden-input.ts'
import { bindSegmentSubmit } from './native-forms.ts'
import { setComponentValidity } from './validity.ts'

/**
 * Replaces the whole body, so nothing of an earlier form remains. `inputs` is a snapshot in
 * document order.
 */
function showForm(html: string) {
  document.body.innerHTML = `<form>${html}</form>`
  const form = document.querySelector('form')!
  const onSubmit = vi.fn((event: Event) => event.preventDefault())
  form.addEventListener('submit', onSubmit)
  return { form, onSubmit, inputs: [...form.querySelectorAll('input')] }
}

it('lets a control that is no button take part in its form like a checkbox', async () => {
  const { form, inputs } = showForm(
    '<fieldset><label for="box">Sounds</label><input id="box" name="sounds" type="checkbox"><div role="switch" tabindex="0"></div></fieldset>',
  )
  const control = form.querySelector<HTMLElement>('[role="switch"]')!
  const store = createStore({ on: true, disabled: false })
  const release = bindHiddenInput(inputs[0]!, {
    checked: () => store.get().on,
    subscribe: (listener) => store.subscribe(listener),
    control: () => control,
    activate: () => store.set({ on: !store.get().on }),
    focus: () => control.focus(),
    reset: () => store.set({ on: true }),
    disabled: (disabled) => store.set({ disabled }),
  })
  const sent = () => new FormData(form).get('sounds')
  expect(sent()).toBe('on')
  // The click reaches the checkbox through its label, and the binding cancels it and turns the
  // store from true to false. The checkbox is written again only in a later task, hence the wait.
  form.querySelector('label')!.click()
  await soon(sent).toBeNull()
  expect(document.activeElement).toBe(control)
  await soon(() => control.getAttribute('aria-labelledby')).toBe(form.querySelector('label')!.id)

  form.reset()
  await soon(sent).toBe('on')
  form.querySelector('fieldset')!.disabled = true
  await soon(() => store.get().disabled).toBe(true)
  release()
})

it.each([
  { name: 'sends', others: '', sent: 1 },
  { name: 'sends', others: '<input>', sent: 1 },
  { name: 'does not send', others: '<input><input>', sent: 0 },
])(
  '$name a form without a button on Enter in any field, with segments beside "$others"',
  async ({ others, sent }) => {
    const { onSubmit, inputs } = showForm(`<input><input><input>${others}`)
    // The first three inputs are the segments. A browser submits a form without a button on Enter
    // only if it has a single text field, so three bound segments have to pass for one.
    const releases = inputs.slice(0, 3).map(bindSegmentSubmit)
    for (const input of [inputs[1]!, inputs.at(-1)!]) {
      input.focus()
      await userEvent.keyboard('{Enter}')
    }
    // Enter is pressed twice, in the middle segment and in the last input, so a form that sends
    // does so 2 * 1 = 2 times.
    expect(onSubmit).toHaveBeenCalledTimes(2 * sent)
    for (const release of releases) release()
  },
)

it('puts the page’s own message back when the control’s fault is mended', () => {
  const input = document.createElement('input')
  input.setCustomValidity('Taken')
  setComponentValidity(input, 'Too early', 'rangeUnderflow')
  expect(input.validationMessage).toBe('Too early')
  setComponentValidity(input, '')
  expect(input.validationMessage).toBe('Taken')
  setComponentValidity(input, 'Too early')
  // The page changes its message while the control's fault is showing. Mending the fault must keep
  // this newer message and not bring back "Taken".
  input.setCustomValidity('Blocked')
  setComponentValidity(input, '')
  expect(input.validationMessage).toBe('Blocked')
})
