/*
 * Checks the checkbox in a real browser, once as a controlled "All" box over two files and once
 * uncontrolled inside a form field. The first test reads the native inputs' state, the second what
 * the form would send.
 */
import { useState } from 'react'
import { expect, it } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { Field, FieldLabel } from '../forms/field.tsx'
import { Checkbox } from './checkbox.tsx'

function Files() {
  // One of two files is chosen at the start, so the "All" box begins with a dash.
  const [chosen, setChosen] = useState(['a'])
  const isChosen = (file: string) => chosen.includes(file)
  return (
    <>
      <Checkbox
        aria-label="All"
        checked={chosen.length === 2}
        indeterminate={chosen.length === 1}
        onCheckedChange={(checked) => setChosen(checked ? ['a', 'b'] : [])}
      />
      {['a', 'b'].map((file) => (
        <Checkbox
          key={file}
          aria-label={file}
          checked={isChosen(file)}
          onCheckedChange={(checked) =>
            setChosen(checked ? [...chosen, file] : chosen.filter((each) => each !== file))
          }
        />
      ))}
    </>
  )
}

it('shows a dash while only some are checked, and checks all with a press', async () => {
  await render(<Files />)
  // The dash is looked at first, because an input can be indeterminate whatever its `checked`
  // says.
  const states = () =>
    [...document.querySelectorAll('input')].map((el) => (el.indeterminate ? 'some' : el.checked))
  expect(states()).toEqual(['some', true, false])
  // The first input is "All". It is unchecked under its dash, so the press reports true and both
  // files become chosen.
  await userEvent.click(document.querySelector('input')!)
  expect(states()).toEqual([true, true, true])
  // The press left the focus on "All", so two tabs reach "b" and the space unchecks it, which
  // brings the dash back.
  await userEvent.keyboard('{Tab}{Tab} ')
  expect(states()).toEqual(['some', true, false])
})

it('takes its name, its label and whether it is disabled from the field around it', async () => {
  const sample = (disabled: boolean) => (
    <form>
      <Field name="news" disabled={disabled}>
        <Checkbox defaultChecked value="yes" />
        <FieldLabel>Send me news</FieldLabel>
      </Field>
    </form>
  )
  const { rerender } = await render(sample(false))
  const sent = () => new FormData(document.querySelector('form')!).get('news')
  // The checkbox has no name of its own, so the value is found under "news" only if the field
  // passes its name on.
  expect(sent()).toBe('yes')
  await userEvent.click(document.querySelector('label')!)
  // A form leaves out an unchecked box, so null shows that the press on the label reached the
  // input.
  expect(sent()).toBeNull()
  await rerender(sample(true))
  expect(document.querySelector('input')!.disabled).toBe(true)
})
