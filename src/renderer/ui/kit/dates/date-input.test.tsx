/*
 * Runs the date and time inputs in a browser, inside a real form. Each test renders through
 * `show`, acts with keys, events or the controller, and then compares what the segments show with
 * what the form would send. The two can differ, since a half-typed date is visible while the form
 * still gets an empty text.
 */
import type { ComponentProps } from 'react'
import { expect, it, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { soon } from '../../../../../tests/soon.testing.ts'
import { DateInput, TimeInput } from './date-input.tsx'
import { createDateInputController } from './date-input-primitive.ts'

const form = () => document.querySelector('form')!
/**
 * An empty input sends an empty text and not null, because its hidden input stays part of the
 * form.
 */
const sent = () => new FormData(form()).get('when')
const segment = (type: string) => document.querySelector<HTMLInputElement>(`[data-type="${type}"]`)!
/**
 * The text of the segments in the order of the page, which for en-US is month, day, year.
 */
const shown = () => [...document.querySelectorAll<HTMLInputElement>('[data-type]')].map(({ value }) => value)

async function show(props: ComponentProps<typeof DateInput> = {}, Input = DateInput) {
  const onValueChange = vi.fn()
  await render(
    <form onSubmit={(event) => event.preventDefault()}>
      <Input name="when" locale="en-US" aria-label="When" onValueChange={onValueChange} {...props} />
      <button type="submit">Save</button>
    </form>,
  )
  // A function, so that the calls are read when a test asks for them and not right after
  // rendering.
  return () => onValueChange.mock.calls.map(([value]) => value)
}

it.each(['12052026', '12/05/2026', '12/5/2026', '12 5 2026'])(
  'takes %s typed straight through',
  async (text) => {
    const changes = await show()
    await userEvent.click(segment('month'))
    await userEvent.keyboard(text)
    expect(sent()).toBe('2026-12-05')
    // Exactly one change: nothing is reported while the year is incomplete.
    expect(changes()).toEqual(['2026-12-05'])
  },
)

it('lowers the day when the month changes, and empties the value with a field', async () => {
  await show({ defaultValue: '2026-01-31' })
  await userEvent.click(segment('month'))
  await userEvent.keyboard('{ArrowUp}')
  // February 2026 has 28 days, so the 31st is lowered to 28.
  expect(sent()).toBe('2026-02-28')
  await userEvent.keyboard('{ArrowRight}{Backspace}')
  expect(shown()).toEqual(['02', '', '2026'])
  expect(sent()).toBe('')
  // The day is already empty, so this Backspace moves to the month and leaves it as it is.
  await userEvent.keyboard('{Backspace}')
  expect(document.activeElement).toBe(segment('month'))
  form().reset()
  await soon(sent).toBe('2026-01-31')
})

it('keeps 29 February until the whole year is typed', async () => {
  await show()
  await userEvent.click(segment('month'))
  await userEvent.keyboard('0229202')
  // The year could still become a leap year, so the 29 stays until the fourth digit makes it 2026.
  expect(shown()).toEqual(['02', '29', '202'])
  await userEvent.keyboard('6')
  expect(sent()).toBe('2026-02-28')
})

it('takes a pasted date, and the half of the day by its letter', async () => {
  await show({ granularity: 'minute' })
  const data = new DataTransfer()
  data.setData('text/plain', 'Dec 5, 2026')
  segment('hour').dispatchEvent(new ClipboardEvent('paste', { clipboardData: data, bubbles: true }))
  // A pasted date without a time starts at midnight.
  expect(sent()).toBe('2026-12-05T00:00')
  await userEvent.click(segment('hour'))
  // The "p" leaves the focus in the hour, so the 3 lands there and makes 15:00.
  await userEvent.keyboard('p3')
  expect(sent()).toBe('2026-12-05T15:00')
})

// The keys "12" fill only the month, which leaves the date incomplete. 5 December 2026 is a
// Saturday, so weekday 6 rules it out, and a `max` on that same day still lets it pass.
it.each([
  { name: 'half-typed', props: {}, keys: '12', isValid: false },
  { name: 'half-typed and required', props: { required: true }, keys: '12', isValid: false },
  { name: 'empty and required', props: { required: true }, keys: '', isValid: false },
  { name: 'empty', props: {}, keys: '', isValid: true },
  { name: 'too early', props: { min: '2027-01-01' }, keys: '12052026', isValid: false },
  { name: 'not available', props: { unavailable: [{ weekday: [6] }] }, keys: '12052026', isValid: false },
  { name: 'on the last day', props: { max: '2026-12-05' }, keys: '12052026', isValid: true },
])('lets a form be sent with a date that is $name: $isValid', async ({ props, keys, isValid }) => {
  await show(props)
  await userEvent.click(segment('month'))
  if (keys) await userEvent.keyboard(keys)
  expect(form().checkValidity()).toBe(isValid)
})

it('holds a time of day, and shows what the page passes', async () => {
  await show({ value: '13:05' }, TimeInput)
  expect(shown()).toEqual(['01', '05', 'PM'])
  await userEvent.click(segment('minute'))
  await userEvent.keyboard('{ArrowUp}')
  // The page keeps passing 13:05, so the step to minute 6 is asked for but not shown.
  expect(shown()).toEqual(['01', '05', 'PM'])
})

it('is set, emptied and focused through its controller', async () => {
  const controller = createDateInputController()
  await show({ controller })
  // There is no 30 February, so the value is refused and the input stays empty.
  expect(controller.setValue('2026-02-30')).toBe(false)
  expect(controller.setValue('2026-12-05')).toBe(true)
  expect(sent()).toBe('2026-12-05')
  controller.focus('year')
  expect(document.activeElement).toBe(segment('year'))
  controller.clear()
  expect(shown()).toEqual(['', '', ''])
})

it('takes what the browser fills into a segment', async () => {
  await show({ defaultValue: '2026-01-31' })
  // Full-width digits, set without any key. Setting `value` from a script sends no event, so the
  // test sends one itself.
  segment('day').value = '１５'
  segment('day').dispatchEvent(new InputEvent('input', { bubbles: true }))
  expect(sent()).toBe('2026-01-15')
})
