/*
 * Drives the date reel in a real browser by pointer and keyboard, and checks two things: the value
 * that the form would send, and the text on the drums. The two can differ for a while, because a
 * drum rolls on after it is let go; checks that depend on the rolling therefore poll with `soon`,
 * while those on keys and on leaving a field read the value at once.
 */
import '../../../../shared/theme.css'
import type { ComponentProps } from 'react'
import { beforeEach, expect, it, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { soon } from '../../../../../../tests/soon.testing.ts'
import { GlassDateReel } from './glass-date-reel.tsx'
import { DATE_REEL } from './reels.ts'

// A pointer that the page made up can't be captured.
beforeEach(() => void vi.spyOn(Element.prototype, 'setPointerCapture').mockImplementation(() => {}))

const segment = (type: string) => document.querySelector<HTMLInputElement>(`[data-type="${type}"]`)!
const column = (type: string) => segment(type).parentElement!
const sent = () => new FormData(document.querySelector('form')!).get('when')
/** The text on the middle row of a column. */
const shown = (type: string) => column(type).querySelector('[aria-hidden]')!.children[4]!.textContent

/**
 * The props of a test come last, so they win over these defaults.
 */
const show = (props: ComponentProps<typeof GlassDateReel>) =>
  render(
    <form>
      <GlassDateReel name="when" aria-label="When" locale="en-US" mode="date" intro={false} {...props} />
    </form>,
  )

/** Sends a pointer event so many rows below the middle of a column. */
function point(type: string, name: string, rows: number, time = 0) {
  const { left, top, width, height } = column(type).getBoundingClientRect()
  const at = { clientX: left + width / 2, clientY: top + height / 2 + rows * DATE_REEL.row }
  const init = { bubbles: true, cancelable: true, pointerId: 1, pointerType: 'touch', ...at }
  const event = new PointerEvent(name, init)
  // An event's own `timeStamp` is read-only and tells the real time. Hiding it lets a test choose
  // the speed that the column measures.
  Object.defineProperty(event, 'timeStamp', { value: time })
  column(type).dispatchEvent(event)
}

/** Drags a column slowly, so that it isn't flung. */
function drag(type: string, rows: number) {
  point(type, 'pointerdown', 0)
  point(type, 'pointermove', rows, 500)
  point(type, 'pointerup', rows, 1000)
}

it('takes a tapped row, and lowers the day to the last one of the month', async () => {
  await show({ defaultValue: '2026-01-31' })
  // The page drops the click when this is the second press of the double click that has opened the wheel.
  point('day', 'pointerdown', 0.95)
  point('day', 'pointerup', 0.95)
  point('month', 'pointerdown', 0.95)
  point('month', 'pointerup', 0.95)
  // Only the month gets a click, so the press on the day chooses nothing. January becomes
  // February, and day 31 is lowered to 28.
  column('month').click()
  await soon(sent).toBe('2026-02-28')
  await soon(() => shown('day')).toBe('28')
})

it('keeps two columns that are dragged one after the other', async () => {
  await show({ defaultValue: '2026-05-10' })
  // Dragging up raises the value: three rows up take day 10 to 13, and one row down takes May to
  // April. The second drag must not bring back the old day.
  drag('day', -3)
  drag('month', 1)
  await soon(sent).toBe('2026-04-13')
})

it('stretches beyond the last year and springs back', async () => {
  await show({ defaultValue: '2026-05-10', max: '2026-12-31' })
  point('year', 'pointerdown', 0)
  point('year', 'pointermove', -2)
  const last = () => [...column('year').querySelectorAll('span')].find((el) => el.textContent === '2026')!
  // At rest in the middle, the row of 2026 has an offset of 0 px. Pulling two rows past it has to
  // move it, although there is no later year to choose.
  await soon(() => last().style.transform).not.toMatch(/^translateY\(0px\)/)
  point('year', 'pointerup', -2)
  await soon(() => last().style.transform).toMatch(/^translateY\(0px\)/)
  expect(sent()).toBe('2026-05-10')
})

// With a step of 5, minute 55 is the last row and wraps to 00 without touching the hour. Minute 32
// lies between two rows, at 6.4, so one step up goes to row 7, which is 35.
it.each([
  { type: 'minute', from: '10:55', key: 'ArrowUp', to: '10:00' },
  { type: 'minute', from: '10:10', key: 'PageDown', to: '10:55' },
  { type: 'minute', from: '10:32', key: 'ArrowUp', to: '10:35' },
  { type: 'hour', from: '10:30', key: 'ArrowUp', to: '11:30' },
])('steps from $from to $to by $key on the $type', async ({ type, from, key, to }) => {
  await show({ mode: 'time', minuteStep: 5, defaultValue: from })
  segment(type).focus()
  await userEvent.keyboard(`{${key}}`)
  expect(sent()).toBe(to)
})

it('keeps the year within its bounds by key, and takes a typed one', async () => {
  await show({ defaultValue: '2026-05-10', max: '2030-12-31' })
  segment('year').focus()
  // `End` goes to the last year, 2030, and the arrow has nowhere further to go.
  await userEvent.keyboard('{End}{ArrowUp}')
  expect(sent()).toBe('2030-05-10')
  await userEvent.keyboard('1899')
  expect(sent()).toBe('1899-05-10')
  // 1899 lies before the years offered by default, so the drum has to widen its range to show it.
  await soon(() => shown('year')).toBe('1899')
})

it('takes over a row that it still rolls to when the focus leaves', async () => {
  await show({ defaultValue: '2026-05-10' })
  drag('day', -1)
  segment('month').focus()
  // There is no polling here: losing the focus settles the roll at its target, so the day is
  // already 11.
  expect(sent()).toBe('2026-05-11')
})

it('rolls back when the page keeps its value', async () => {
  const asked = vi.fn()
  await show({ value: '2026-05-10', onValueChange: asked })
  drag('day', -2)
  await soon(() => asked.mock.calls[0]?.[0]).toBe('2026-05-12')
  // The page was asked for the 12th but still passes the 10th, so the drum has to return.
  await soon(() => shown('day')).toBe('10')
})
