/*
 * Puts whole questions to the island with queued model replies, and checks the working strip, the
 * answer card at both short and long lengths, and a question answered by key. Replies are queued
 * before the question is asked, because asking is what uses them up. The page changes in its own
 * time, so its states are awaited with `soon`.
 */
import { beforeAll, expect, it } from 'vitest'
import { screenSize } from '../practice/mac/chromium/launch.ts'
import { emptyInterpretation, wirePlan } from '../src/shared/loop/plan/wire-plan.ts'
import { answerWith } from './asks.testing.ts'
import { jarnForTests } from './jarn.testing.ts'
import { soon } from './soon.testing.ts'

const jarn = jarnForTests()
beforeAll(() => jarn.signIn())

const inIsland = <T>(script: string) => jarn.run<T>('island.html', script)
const mode = () => inIsland(`document.querySelector('.notch').dataset.mode`)
const press = (keys: string) => jarn.person.call('pressKeys', { keys })
/**
 * Measures the card against the island's own window. Layout can give fractions of a pixel while
 * the scroll sizes are rounded, so both checks leave a pixel of room: a content height of 301 in a
 * box of 300 does not count as scrolling, 302 does.
 */
const card = () =>
  inIsland(`(() => {
    const body = document.querySelector('[data-view=answer] [data-scroller]')
    const { left, right, bottom } = body.closest('section').getBoundingClientRect()
    const fitsWindow = left >= 0 && right <= innerWidth && Math.abs(bottom - innerHeight) < 1
    return { fitsWindow, scrolls: body.scrollHeight > body.clientHeight + 1 }
  })()`)

it('shows the working strip, then a card that fits its window, whose inline code is copied by a click', async () => {
  // Holds the reply back until the working strip has been seen. Without it the answer could
  // replace the strip before the first look.
  const planning = Promise.withResolvers<void>()
  jarn.model.queue({
    ...answerWith('Run `git status` to see **what changed**.'),
    holdUntil: planning.promise,
  })
  await jarn.ask('Which command lists my changes?')
  await soon(mode).toBe('working')
  planning.resolve()
  await soon(mode).toBe('answer')
  await soon(card).toEqual({ fitsWindow: true, scrolls: false })

  await jarn.press('git status', 'island.html')
  await soon(() => jarn.person.call('run', { script: 'navigator.clipboard.readText()' })).toBe('git status')
})

it('stops a very long answer at 62% of the screen and scrolls it', async () => {
  // The facts run from 0 to 39, so finding number 39 shows that the whole answer has arrived
  // before the card is measured.
  const facts = Array.from({ length: 40 }, (_, index) => `Fact number ${index} is about the tides.`)
  jarn.model.queue(answerWith(facts.join('\n\n')))
  await jarn.ask('What causes the tides?')
  await soon(jarn.island).toContain('Fact number 39')
  await soon(card).toEqual({ fitsWindow: true, scrolls: true })
  // Read in the screen's page, where the island is a frame, so the value is a distance from the
  // top of the screen and not from the island's own edge.
  const bottom = `document.querySelector('iframe[title="Jarn island"]').getBoundingClientRect().bottom`
  await soon(() => jarn.person.call('run', { script: bottom })).toBe(Math.floor(screenSize.height * 0.62))
})

it('answers a question once with the key 2, and closes the answer with Escape', async () => {
  const ask = { question: 'Which city do you mean?', options: ['Lima, Peru', 'Lima, Ohio', 'Lima, Sweden'] }
  // The first reply only asks back; the second is used once an option has been chosen.
  jarn.model.queue(
    { json: wirePlan({ interpretation: emptyInterpretation('answer', 'answer'), ask }) },
    answerWith('About 35,000 people.'),
  )
  await jarn.ask('How many people live in Lima?')
  // Gives false until the page has the keyboard. A key pressed earlier could go to another window.
  await soon(() => inIsland(`document.hasFocus() && document.activeElement.ariaLabel`)).toBe('Your answer')
  await press('2')
  // The repeated key must not answer again. One request for the question and one for the choice
  // make two plans, and a third would mean that both presses counted. Key 2 picks the second
  // option, Lima, Ohio.
  await press('2')
  await soon(jarn.island).toContain('About 35,000 people.')
  const plans = jarn.model.requests('plan')
  expect(plans).toHaveLength(2)
  expect(plans[1]!.ask).toContain('Lima, Ohio')

  await jarn.summon()
  await press('escape')
  await soon(jarn.island).not.toContain('About 35,000 people.')
})
