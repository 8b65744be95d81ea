/*
 * Drives the island in a real browser page, with the bridge to the main process replaced by a test
 * double. The tests press buttons or type, then compare what is shown with the asks that the
 * double has recorded. They cover copying, the second tap for risky asks, links, connecting,
 * follow-ups, reading along and repeated text.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { soon } from '../../../../tests/soon.testing.ts'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import { button, showIsland, shownMode } from '../show-island.testing.tsx'

// The spies sit on shared objects such as Date and navigator.clipboard, so a stopped clock or a
// refusing clipboard would otherwise carry over into the next test.
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

/** An answer with code stays until the user closes it. */
const STAYS = 'You have `42` drafts.'

/** Stops the clock. Vitest's own fake one advances whenever a locator waits for its element. */
function stopClock() {
  // Returned as an object so that a test can move the time on by changing "now".
  const clock = { now: Date.now() }
  vi.spyOn(Date, 'now').mockImplementation(() => clock.now)
  return clock
}

it.each([
  ['the clipboard takes it', true, false, true],
  ['only the copy command works', false, true, true],
  ['both ways fail', false, false, false],
])('says "Copied" for inline code only on success: %s', async (_name, clipboard, command, says) => {
  const write = vi
    .spyOn(navigator.clipboard, 'writeText')
    .mockImplementation(() => (clipboard ? Promise.resolve() : Promise.reject(new Error('Refused.'))))
  vi.spyOn(document, 'execCommand').mockReturnValue(command)
  await showIsland({ answer: 'Run `git status` **now**.' })
  // Just the timeout functions are faked. Animation frames stay real, since the wait after the
  // click needs one.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  await button('git status').click()
  await new Promise(requestAnimationFrame)
  expect(write.mock.calls).toEqual([['git status']])
  await soon(() => document.body.textContent.includes('Copied')).toBe(says)
})

it("copies a prompt's whole text with its Copy action and submits nothing", async () => {
  const write = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue()
  const answer = 'A line.\n'.repeat(20).trim()
  // The document must carry the same text as the answer, or promptDocFor rejects it and there is
  // no Copy action.
  const main = await showIsland({ answer, answerPromptDoc: { answer } })
  await button('Copy').click()
  expect([write.mock.calls, main.asks()]).toEqual([[[answer]], []])
})

it.each(['the clipboard takes it', 'only the copy command works'])(
  'copies a table as cells, and as it is for editors: %s',
  async (way) => {
    // Filled by whichever way the copy takes: the clipboard item, or the event of the copy
    // command.
    const copied: Record<string, string> = {}
    vi.spyOn(navigator.clipboard, 'write').mockImplementation(async ([item]) => {
      // The refusal forces the fallback, whose result readCopy picks up from the copy event.
      if (way !== 'the clipboard takes it') throw new Error('Refused.')
      for (const type of item!.types) copied[type] = await (await item!.getType(type)).text()
    })
    const readCopy = ({ clipboardData }: ClipboardEvent) => {
      for (const type of clipboardData!.types) copied[type] = clipboardData!.getData(type)
    }
    document.addEventListener('copy', readCopy)
    // Bold marks and a "<" tell the two formats apart: the plain text keeps them as written, while
    // the HTML drops the marks and escapes the sign.
    const text = '| Town | Price |\n|---|--:|\n| **Oslo** | 5 < 6 |'
    await showIsland({
      answer: 'Two towns.',
      answerCopyTargets: [{ kind: 'table', label: 'Copy table', text }],
    })
    await button('Copy table').click()
    // Writing is asynchronous, so the label is awaited before the copied formats are compared.
    await expect.element(button('Copied')).toBeVisible()
    document.removeEventListener('copy', readCopy)
    expect(copied['text/plain']).toBe(text)
    expect(copied['text/html']).toContain('<th>Price</th></tr><tr><td>Oslo</td><td>5 &lt; 6</td></tr>')
  },
)

it('runs a risky action only on a later second tap, and not after a cancel', async () => {
  const main = await showIsland({ answer: STAYS, answerDemoAsk: 'Delete my drafts' })
  // With the clock stopped, the time between taps is exactly what the test adds, however slow the
  // clicks are.
  const clock = stopClock()
  await button('Delete drafts').click()
  // No time has passed since arming, so this tap falls within the guard of 450 ms and is ignored.
  await button('Delete').click()
  clock.now += 1000
  await button('Cancel').click()
  // After the cancel this tap arms again rather than confirming, so there is still no ask.
  await button('Delete drafts').click()
  expect(main.asks()).toEqual([])
  // Now 1000 ms have passed since the second arming, which is beyond the guard.
  clock.now += 1000
  await button('Delete').click()
  expect(main.asks()).toEqual(['Delete my drafts'])
})

it('asks for a link, but opens one itself that would be refused as a typed key', async () => {
  const confirm = 'https://shop.test/confirm?token=aB3dE5fG7h'
  const answerLinks = [
    { label: 'Confirm', url: confirm },
    { label: 'Terms', url: 'https://shop.test/terms' },
  ]
  const main = await showIsland({ answer: STAYS, answerLinks })
  // The failed result makes the card show its message, which proves that the address went to the
  // bridge.
  const openUrl = vi.spyOn(window.jarn, 'openUrl').mockResolvedValue({ ok: false })
  await button('Confirm').click()
  await expect.element(page.getByText('Could not open this source.')).toBeVisible()
  expect([openUrl.mock.calls, main.asks()]).toEqual([[[confirm]], []])
  // This tap counts because opening the first link directly did not mark a link as picked.
  await button('Terms').click()
  expect(main.asks()).toEqual(['Open https://shop.test/terms'])
})

it('shows why a connect failed and lets the user try again or decline', async () => {
  const connect = vi.fn().mockResolvedValue({ ok: false, error: 'The port is busy.' })
  const dropParked = vi.fn().mockResolvedValue(undefined)
  const answerAction = { kind: 'connect', label: 'Connect', service: 'linear', parkId: 'park' } as const
  await showIsland(
    { answer: 'Not connected.', answerAction },
    { bridge: { jarnConnectors: { connect, dropParked } } },
  )
  await button('Connect').click()
  await expect.element(page.getByText('The port is busy.')).toBeVisible()
  // Reaches the bridge only if the failure has unlocked the button, hence the two calls expected
  // below.
  await button('Connect').click()
  await button('Not now').click()
  expect([connect.mock.calls.length, dropParked.mock.calls]).toEqual([2, [['park', 'cancel']]])
})

it('grows the reply field to four rows, and shows the work at once when a follow-up is sent', async () => {
  const main = await showIsland({ answer: STAYS })
  const field = page.getByRole('textbox', { name: 'Ask a follow-up' })
  const heights = []
  for (const rows of [1, 3, 6]) {
    await field.fill(Array(rows).fill('x').join('\n'))
    heights.push((field.element() as HTMLElement).offsetHeight)
  }
  // A row adds 18 pixels: one takes 28 and three take 28 + 2 × 18 = 64. Six would take 118, but
  // the limit of four rows holds it at 28 + 3 × 18 = 82.
  expect(heights).toEqual([28, 64, 82])
  await field.fill('And in Lima?')
  // The second Enter must not send the follow-up again, so a single ask is expected.
  await userEvent.keyboard('{Enter}{Enter}')
  expect([main.asks(), shownMode()]).toEqual([['And in Lima?'], 'working'])
})

it('brings the answer back when a follow-up chip was not taken', async () => {
  const main = await showIsland({ answer: 'Noon.', answerChips: ['And in Lima?'] })
  // Refuses the first ask and takes the second, judged by the number recorded so far.
  main.answer(IPC_DOMAIN.island, 'jarn:island:submitAsk', () => ({ ok: main.asks().length > 1 }))
  await button('And in Lima?').click()
  await expect.element(page.getByText('Jarn could not take that ask. Try again.')).toBeVisible()
  // AnswerMode ignores further choices once a chip is picked, so this tap works only on a card
  // that was mounted anew.
  await button('And in Lima?').click()
  await soon(shownMode).toBe('panel')
  expect(main.asks()).toHaveLength(2)
})

it('loses no word that is typed while Jarn takes a follow-up, and none of one that it does not take', async () => {
  const main = await showIsland({ answer: STAYS })
  const field = page.getByRole('textbox', { name: 'Ask a follow-up' })
  // Lets the test choose when the ask is answered. The handler reads the variable at each call, so
  // assigning a new promise prepares the next reply.
  let taken = Promise.withResolvers<{ ok: boolean }>()
  main.answer(IPC_DOMAIN.island, 'jarn:island:submitAsk', () => taken.promise)
  await field.fill('And in Lima?')
  await userEvent.keyboard('{Enter}')
  taken.resolve({ ok: false })
  await expect.element(page.getByText('Jarn could not take that ask. Try again.')).toBeVisible()
  await expect.element(field).toHaveValue('And in Lima?')

  taken = Promise.withResolvers()
  // The words after Enter are typed while the ask is still pending; they must survive as the draft
  // for the next answer.
  await userEvent.keyboard('{Enter}and more')
  taken.resolve({ ok: true })
  await soon(shownMode).toBe('working')
  main.update({ thinking: false, answer: `${STAYS} All are new.` })
  await expect.element(field).toHaveValue('and more')
  // The same text appears twice because the refused follow-up was sent again from the kept draft.
  expect(main.asks()).toEqual(['And in Lima?', 'And in Lima?'])
})

it('moves the mark along with the speech and keeps it in view', async () => {
  const answer = Array.from({ length: 120 }, (_, index) => `This is sentence number ${index}.`).join(' ')
  const main = await showIsland({ answer, speaking: true, readAlong: { startedAt: Date.now(), chars: 0 } })
  const marked = () => document.querySelector('[aria-current]')
  // Matches any sentence but number 0, so the mark must have left the first one.
  await soon(() => marked()?.textContent).toMatch(/number [1-9]/)
  // A start at the epoch makes the elapsed time far longer than the speech, so the mark must stand
  // on the last sentence, 119.
  main.update({ readAlong: { startedAt: 0, chars: 0 } })
  await expect.element(page.getByText('This is sentence number 119.')).toHaveAttribute('aria-current')
  await expect.element(page.getByText('This is sentence number 119.')).toBeInViewport()
})

it('keeps a table while the answer is spoken', async () => {
  const answer = 'Two plans.\n\n| Plan | Price |\n|---|---|\n| Free | $0 |'
  await showIsland({ answer, speaking: true, readAlong: { startedAt: Date.now(), chars: 0 } })
  await expect.element(page.getByRole('cell', { name: '$0' })).toBeVisible()
})

it('says once that a fact was saved', async () => {
  const fact = {
    id: 'm1',
    kind: 'memory' as const,
    title: 'The key is under the pot',
    timestamp: Date.now(),
    source: '',
  }
  // The text equals the title but for its full stop, which is the case that textRepeatsTitle looks
  // for.
  const saved = { answerTitle: 'Saved in memory', answer: 'Saved in memory.' }
  const main = await showIsland({ ...saved, answerTimeline: [fact] })
  await expect.element(page.getByText(fact.title)).toBeVisible()
  // The title accounts for the one match, so the text is left out while the timeline follows it.
  expect(document.body.textContent.match(/memory/gi)).toHaveLength(1)
  // With an empty timeline nothing follows, so the text has to be shown even though it repeats the
  // title.
  main.update({ ...saved, answerTimeline: [] })
  await expect.element(page.getByText(saved.answer)).toBeVisible()
})
