/*
 * Tests the listening strip and its neighbours in a real browser, with the main process played by
 * the object that `showIsland` returns. A test gives replies with `answer`, pushes state with
 * `update` and sends events with `emit`, then looks at the page or at what was sent back. Results
 * that take a moment are checked through `soon`.
 */
import { expect, it } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { soon } from '../../../../tests/soon.testing.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import { button, showIsland, shownMode } from '../show-island.testing.tsx'

/** The sum of the alpha of every pixel that the glow's band has painted. */
function bandInk(): number {
  // The blur is a CSS filter on the element and does not reach the bitmap, so the sum depends on
  // the drawing alone.
  const canvas = document.querySelector<HTMLCanvasElement>('[data-voice-beam-band]')!
  const { data } = canvas.getContext('2d')!.getImageData(0, 0, canvas.width, canvas.height)
  return data.reduce((sum, value, index) => (index % 4 === 3 ? sum + value : sum), 0)
}

it.each(['a click', 'a knock'])('sends a turn that %s opened with "Stop talking"', async (opened) => {
  const main = await showIsland({ listening: true })
  // The main process has no hold for a knock's turn.
  let holding = opened === 'a click'
  // Flips the hold as each toggle arrives. A click's turn starts held and needs one toggle; a
  // knock's turn goes to true first and needs a second one to end at false.
  main.answer(IPC_DOMAIN.ptt, 'jarn:ptt:pillToggle', () => {
    holding = !holding
    main.update({ listening: holding })
    return { holding, holdGenId: 1, source: holding ? 'pill' : null }
  })
  await button('Stop talking').click()
  await soon(shownMode).toBe('panel')
  expect(holding).toBe(false)
})

it('offers the ask field when the island is summoned over a spoken reply', async () => {
  const main = await showIsland({
    answer: 'It is `noon`.',
    answerVia: { answer: 'It is `noon`.', source: 'voice' },
  })
  // The reply must be on screen before the event goes out, or the test would not cover a summons
  // over it.
  await soon(shownMode).toBe('realtime')
  main.emit(IPC_DOMAIN.island, 'island:compose')
  await expect.element(page.getByRole('textbox', { name: 'Ask Jarn' })).toHaveFocus()
})

it('glows more strongly the louder the voice is', async () => {
  const main = await showIsland({ listening: true, level: 0 })
  // Without ink at rest, the comparison with twice that amount would pass for any paint at all.
  await soon(bandInk).toBeGreaterThan(0)
  const atRest = bandInk()
  main.update({ level: 1 })
  await soon(bandInk).toBeGreaterThan(2 * atRest)
})

it('sends an edited transcript as the end of the review, not as an answer', async () => {
  const main = await showIsland({ listening: true, review: true, transcript: 'open knots' })
  await page.getByRole('textbox', { name: 'What Jarn heard' }).fill('open Notes')
  await userEvent.keyboard('{Enter}')
  await soon(main.reviewed).toEqual(['open Notes'])
  // Shows that the text did not also take the route of an ordinary reply.
  expect(main.replies()).toEqual([])
})

it('keeps the newest words in view beside the icon of the app that the ask is aimed at', async () => {
  const main = await showIsland({})
  // Held back so that the line is laid out without the icon first. The icon then takes width from
  // it, and the line has to scroll again.
  const icon = Promise.withResolvers<string>()
  main.answer(IPC_DOMAIN.loop, 'jarn:appIcon', () => icon.promise)
  const words = 'find the invoice from March and send it to Robin before lunch, then close the window'
  main.update({ listening: true, targetApp: 'Notes', transcript: words })
  const line = page.getByText(words)
  await expect.element(line).toBeVisible()
  icon.resolve("data:image/svg+xml,<svg xmlns='http://www.w3.org/2000/svg' viewBox='0 0 1 1'/>")
  await expect.element(page.getByRole('img', { name: 'Notes' })).toBeVisible()
  const { scrollLeft, scrollWidth, clientWidth } = line.element()
  // The line must really overflow, or the next check would pass without any scrolling.
  expect(scrollWidth).toBeGreaterThan(clientWidth)
  expect(scrollWidth - clientWidth - scrollLeft).toBeLessThan(2)
})
