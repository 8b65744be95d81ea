/*
 * Runs the mini apps in a real browser through `NotchEmbeds`, so the tests cover the sanitizing of
 * raw embeds as well as the cards. The tests act as a user does, by role and label, and read the
 * results from the page's text. Time is controlled by replacing `Date.now` alone, so `soon` is
 * used where a card has to catch up by itself.
 */
import '../island.css'
import { afterEach, expect, it, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { soon } from '../../../../tests/soon.testing.ts'
import { NotchEmbeds } from './notch-embeds.tsx'

// Gives `Date.now` back, so that a stopped date does not leak into the next test.
afterEach(() => {
  vi.restoreAllMocks()
})

/**
 * Exact, because by default "Start" would match "Restart" as well.
 */
const button = (name: string) => page.getByRole('button', { name, exact: true })
const clock = () => page.getByRole('timer').element().textContent
const shown = () => document.body.textContent

/** Stops the date but not the timers, so that time passes as it does for a machine that sleeps. */
function stopDate(at = 0): (seconds: number) => void {
  const now = vi.spyOn(Date, 'now').mockReturnValue(at)
  // Adds to the mocked time, not to the real one, so successive calls add up.
  return (seconds) => void now.mockReturnValue(Date.now() + seconds * 1000)
}

it('counts down by the clock, not while paused, and takes another minute when done', async () => {
  const pass = stopDate()
  await render(<NotchEmbeds embeds={[{ kind: 'timer', seconds: 7200 }]} />)
  // 7200 − 3599 leaves 3601 seconds, which reads 1:00:01.
  pass(3599)
  await soon(clock).toBe('1:00:01')
  await button('Pause').click()
  // These 500 seconds fall into the pause and must not count. The 2 seconds after the restart do:
  // 3601 − 2 = 3599, or 59:59.
  pass(500)
  await button('Start').click()
  pass(2)
  await soon(clock).toBe('59:59')
  // Runs far past the end, to show that the clock stops at "Done!" and does not go negative.
  pass(9000)
  await soon(clock).toBe('Done!')
  await button('+1m').click()
  expect(clock()).toBe('01:00')
  await button('Start').click()
  pass(60)
  await button('Restart').click()
  // Restart goes back to the embed's 7200 seconds, not to the added minute.
  expect(clock()).toBe('2:00:00')
})

it('counts a stopwatch up from where it was started', async () => {
  const pass = stopDate()
  await render(<NotchEmbeds embeds={[{ kind: 'timer', mode: 'stopwatch', seconds: 0, autoStart: false }]} />)
  // Passes before Start is pressed, so these 30 seconds must not show up; the 65 after it read
  // 01:05.
  pass(30)
  await button('Start').click()
  pass(65)
  await soon(clock).toBe('01:05')
})

it('keeps ticks for a new copy of the same checklist, copies them, and starts afresh for other items', async () => {
  const onCopy = vi.fn(async (_text: string) => true)
  // Builds new arrays and objects at each call, so a second call with the same texts is an equal
  // list but not the same one.
  const list = (...texts: string[]) => (
    <NotchEmbeds embeds={[{ kind: 'checklist', items: texts.map((text) => ({ text })) }]} onCopy={onCopy} />
  )
  const view = await render(list('Milk', 'Eggs'))
  await button('Eggs').click()
  await view.rerender(list('Milk', 'Eggs'))
  await button('Copy').click()
  expect(onCopy.mock.calls).toEqual([['- [ ] Milk\n- [x] Eggs']])
  // A third item changes the key of the list, so the tick on "Eggs" is gone and the count starts
  // at 0 of 3.
  await view.rerender(list('Milk', 'Eggs', 'Tea'))
  expect(shown()).toContain('0 of 3 done (0%)')
})

it('converts what is typed, and shifts world clocks into the next day', async () => {
  stopDate(Date.parse('2025-01-15T18:00Z'))
  const conversions = [{ label: 'Miles', factor: 0.621371, unit: 'mi' }]
  const embeds = [
    { kind: 'calculator', result: '99', inputValue: 160, inputUnit: 'km', conversions },
    { kind: 'worldclock', cities: [{ city: 'New York', timeZone: 'America/New_York' }] },
  ]
  await render(<NotchEmbeds embeds={embeds} />)
  // 160 × 0.621371 is 99.41936, written with four decimals. 18:00 UTC is 13:00 in New York in
  // January. `\s` also accepts the narrow no-break space that some locale data puts before PM.
  expect(shown()).toMatch(/99\.4194 mi.*Wed · EST1:00\sPM/s)
  await page.getByRole('spinbutton', { name: 'km' }).fill('161')
  await page.getByRole('slider').fill('12')
  // 161 km passes 100 miles, so two decimals remain. Twelve hours after Wednesday 1 PM is Thursday
  // 1 AM.
  expect(shown()).toMatch(/100\.04 mi.*\+12h · Reset.*Thu · EST1:00\sAM/s)
})

it('marks a fall as bad unless the model says otherwise, and writes small amounts', async () => {
  const conversions = [{ label: 'Bitcoin', factor: 0.0000123, unit: 'BTC' }]
  // Two metrics with the same fall: the first is judged by the minus sign of its delta, the second
  // by its explicit flag.
  const embeds = [
    ...[{}, { positive: true }].map((more) => ({ kind: 'metric', value: '$9', delta: '−2%', ...more })),
    { kind: 'calculator', result: '1', inputValue: 1, conversions },
  ]
  await render(<NotchEmbeds embeds={embeds} />)
  expect(
    Array.from(document.querySelectorAll<HTMLElement>('[data-tone]'), ({ dataset }) => dataset.tone),
  ).toEqual(['warn', 'good'])
  expect(shown()).toContain('0.0000123 BTC')
})

it('marks the answers of a quiz and counts the right ones', async () => {
  // Answers count from 1, so 2 means "Magma". The third question points past its single option and
  // is expected to be dropped, which is why Finish follows the second and the total is 2.
  const questions = [
    { question: 'Melted rock?', options: ['Lava', 'Magma'], answer: 2, why: 'Lava is outside.' },
    { question: 'What pushes it?', options: ['Gas', 'Wind'], answer: 1 },
    { question: 'Without a right option', options: ['Yes'], answer: 4 },
  ]
  await render(<NotchEmbeds embeds={[{ kind: 'quiz', title: 'Volcanoes', questions }]} />)
  await button('Lava').click()
  await soon(shown).toContain('Not quite. It is “Magma”. Lava is outside.')
  await button('Next').click()
  await button('Gas').click()
  await soon(shown).toContain('Right!')
  await button('Finish').click()
  await soon(shown).toContain('1 of 2 right')
})

it("sends a poll option's ask with its label as the user's own words, and offers no button for an unsafe address", async () => {
  const onAsk = vi.fn()
  const embeds = [
    { kind: 'poll', title: 'Where?', options: [{ label: 'Foz', ask: 'Find hotels in Foz' }] },
    { kind: 'media', title: 'Song', url: 'javascript:alert(1)' },
  ]
  await render(<NotchEmbeds embeds={embeds} onAsk={onAsk} />)
  // The locator has no name and a click needs a single match, so this step also fails if the media
  // card draws a Play button.
  await page.getByRole('button').click()
  expect(onAsk.mock.calls).toEqual([['Find hotels in Foz', 'Foz']])
})
