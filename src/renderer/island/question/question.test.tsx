/*
 * Drives the island's questions and write cards in a browser page with keys and clicks, then
 * checks what was sent. A test shows a state with `showIsland`, may replace it with `main.update`
 * or raise an event with `main.emit`, and reads the answers from `main.replies()` or from a mocked
 * bridge function. The tests on stray keys replace `timeStamp` for all events, because the view
 * judges a key by the time of its press, and restore it when they finish.
 */
import { expect, it, onTestFinished, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { IPC_DOMAIN } from '../../../shared/ipc/ipc.ts'
import type { ConnectorWriteCard } from '../../../shared/island/records.ts'
import { secondClickOn } from '../../ui/kit/controls/second-click.testing.ts'
import { button, showIsland } from '../show-island.testing.tsx'

/**
 * None of these choices means yes or no or begins with a digit, so here a lone digit picks by its
 * place.
 */
const QUESTION = { question: 'Which one?', choices: ['Red', 'Green', 'Blue'] }
/**
 * A locator looks its element up at each use, so the tests can share this one although each shows
 * its own island.
 */
const field = page.getByRole('textbox', { name: 'Your answer' })

// In "22" the first 2 sends Green, and the second finds the question already answered. A 4 has no
// choice at index 3, so it stays in the field as the start of a reply. In "take 2" the field is no
// longer empty when the digit comes. "the third" goes through `choiceNamed`, which turns it into
// Blue. Blanks are trimmed to nothing, and nothing is sent.
it.each([
  ['2', '22', ['Green']],
  ['a number above the choices', '4 of them{Enter}', ['4 of them']],
  ['a digit within a reply', 'take 2{Enter}', ['take 2']],
  ['a choice named in words', 'the third{Enter}', ['Blue']],
  ['a digit with a modifier', '{Alt>}2{/Alt}', []],
  ['blanks', '  {Enter}', []],
])('sends at most one answer for %s', async (_name, keys, replies) => {
  const main = await showIsland(QUESTION)
  await field.click()
  await userEvent.keyboard(keys)
  expect(main.replies()).toEqual(replies)
})

// If digits picked by place here, the 1 of "10:30" would send "9:00" at once. The buttons carry no
// number either, which is why the first one is found as plain "9:00".
it('leaves digits to the field when the choices begin with digits themselves', async () => {
  const main = await showIsland({ question: 'What time?', choices: ['9:00', '14:00'] })
  await expect.element(button('9:00')).toBeVisible()
  await field.click()
  await userEvent.keyboard('10:30{Enter}')
  expect(main.replies()).toEqual(['10:30'])
})

// The stars and underscores of the command would count as markup if it were rendered with the rest
// of the question. The reply is 30 times 21 characters less the last blank, so 629 must arrive
// uncut.
it('shows a command as it is written, and sends a long reply whole', async () => {
  const command = 'rm **/_old_/*.log && open https://a.com'
  const main = await showIsland({ question: `What should **this** do instead? "${command}"` })
  await expect.element(page.getByText(command, { exact: true })).toBeVisible()
  const reply = 'It should keep them. '.repeat(30).trim()
  await field.fill(reply)
  await userEvent.keyboard('{Enter}')
  expect(main.replies()).toEqual([reply])
})

it('unlocks the question with a note after a failed send', async () => {
  const main = await showIsland(QUESTION)
  // The count includes the reply being handled: the first gives 1 > 1 and fails, the second gives
  // 2 > 1 and goes through.
  main.answer(IPC_DOMAIN.island, 'jarn:island:answer', () => ({ ok: main.replies().length > 1 }))
  await button('1 Red').click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('Jarn could not send that. Try again.')
  await button('3 Blue').click()
  // After a delivered answer the question stays locked, and that goes for the choices that were
  // not picked too.
  await expect.element(button('1 Red')).toBeDisabled()
  expect(main.replies()).toEqual(['Red', 'Blue'])
})

// The text is the same but the question comes with a new `questionId`, so the lock kept for the
// earlier one no longer applies.
it('takes a new answer when the same question is asked again', async () => {
  const main = await showIsland(QUESTION)
  await button('1 Red').click()
  main.update(QUESTION)
  await button('2 Green').click()
  expect(main.replies()).toEqual(['Red', 'Green'])
})

it('does not answer the next question with the second click of a double click', async () => {
  const main = await showIsland(QUESTION)
  await button('1 Red').click()
  main.update({ ...QUESTION, question: 'And the other one?' })
  // Wait until the next question is up and unlocked. Otherwise the lock of the first question
  // could swallow the click, and the test would pass without proving anything.
  await expect.element(button('1 Red')).toBeEnabled()
  secondClickOn(button('1 Red').element())
  expect(main.replies()).toEqual(['Red'])
})

it('does not move the choices when a notice comes', async () => {
  const main = await showIsland(QUESTION)
  await expect.element(button('1 Red')).toBeVisible()
  // `offsetTop` counts from the nearest offset parent only, so the sum along the chain gives the
  // place in the page.
  const topOf = (element: Element | null): number =>
    element instanceof HTMLElement ? element.offsetTop + topOf(element.offsetParent) : 0
  // Equal positions collapse into one entry, so a single entry at the end means that no look found
  // the button elsewhere.
  const tops = new Set<number>()
  const look = () => tops.add(topOf(button('1 Red').element()))
  // A busy machine may draw no frame until the notice is there.
  look()
  // Looking at every frame also catches a shift that is undone before the notice is visible. Each
  // round stores its new request in `frame`, so that the cancel below stops the latest one.
  let frame = requestAnimationFrame(function lookAgain() {
    look()
    frame = requestAnimationFrame(lookAgain)
  })
  main.emit(IPC_DOMAIN.island, 'island:notice', 'Low on disk space.')
  await expect.element(page.getByText('Low on disk space.')).toBeVisible()
  cancelAnimationFrame(frame)
  look()
  expect([...tops]).toHaveLength(1)
})

// The friendlier labels need a `loopConfirm` and exactly two choices, Yes before No. The reply
// must still be the choice itself, "No", and not its label "Not now".
it('relabels the choices of a confirmation but sends their own words', async () => {
  const loopConfirm = { title: 'Confirm action', summary: 'Send it?', effect: 'send' }
  const main = await showIsland({ question: 'Send it?', choices: ['Yes', 'No'], loopConfirm })
  await button('2 Not now').click()
  expect(main.replies()).toEqual(['No'])
})

it('approves nothing with keys that were meant for another app', async () => {
  const now = performance.now()
  // Every event now bears a time from before the card was mounted, so each key counts as typing
  // that began earlier.
  const pressedAt = vi.spyOn(Event.prototype, 'timeStamp', 'get').mockReturnValue(now)
  onTestFinished(() => pressedAt.mockRestore())
  const loopConfirm = { title: 'Confirm action', summary: 'Send it?', effect: 'send' }
  const main = await showIsland({ question: 'Send it?', choices: ['Yes', 'No'], loopConfirm })
  await field.click()
  // The stray 1 still reaches the field, but the stray Enter is stopped, so nothing is sent.
  await userEvent.keyboard('1{Enter}')
  await expect.element(field).toHaveValue('1')
  expect(main.replies()).toEqual([])
  await field.clear()
  // The last key was at `now`, so the gap is 2000 ms, above the limit of 1000. From here on the
  // keys count as meant for this card.
  pressedAt.mockReturnValue(now + 2000)
  // The 1 only fills the field, since a lone digit may not approve. Enter then sends it, and
  // `choiceNamed` turns "1" into "Yes".
  await userEvent.keyboard('1{Enter}')
  expect(main.replies()).toEqual(['Yes'])
})

// No `loopConfirm` is given, so the view must tell from the choices alone that a yes is at stake.
// Were the first digit taken by itself, "11 is better" would approve with its first 1. Enter sends
// the text instead, and only a bare "1" or "2" becomes a choice.
it.each([
  ['1{Enter}', ['Yes', 'No'], 'Yes'],
  ['2{Enter}', ['Yes', 'No'], 'No'],
  ['11 is better{Enter}', ['Yes', 'No'], '11 is better'],
  ['1 sec please{Enter}', ['Go ahead', 'Skip'], '1 sec please'],
  ['1 file is enough{Enter}', ['Do them', 'Pick', 'Not now'], '1 file is enough'],
  ['11 Uhr passt besser{Enter}', ['Ja', 'Nein'], '11 Uhr passt besser'],
])('takes no digit alone for a yes or a no: %s to %j', async (keys, choices, reply) => {
  const now = performance.now()
  // This keeps the stray key rule out of the test: as long as the card mounts within a second of
  // `now`, the first key comes at least 1000 ms after it.
  const pressedAt = vi.spyOn(Event.prototype, 'timeStamp', 'get').mockReturnValue(now + 2000)
  onTestFinished(() => pressedAt.mockRestore())
  const main = await showIsland({ question: 'Send "See you at 10"?', choices })
  await field.click()
  await userEvent.keyboard(keys)
  expect(main.replies()).toEqual([reply])
})

it('sends what is typed after a summons, also when the question has just come up', async () => {
  const pressedAt = vi.spyOn(Event.prototype, 'timeStamp', 'get').mockReturnValue(performance.now())
  onTestFinished(() => pressedAt.mockRestore())
  const main = await showIsland({ question: 'Should I go on in Notes?', choices: ['Yes', 'No'] })
  // The view notes the count of summonses when it mounts, so the summons must come after that to
  // count as a new one. The time is frozen before the mount, so without the summons Enter would be
  // held back as stray.
  await expect.element(field).toBeVisible()
  main.emit(IPC_DOMAIN.island, 'island:compose')
  await field.click()
  await userEvent.keyboard('1 more line, please{Enter}')
  expect(main.replies()).toEqual(['1 more line, please'])
})

// Escape is let through before a key is judged as stray, so it works from the first moment of a
// card that may approve something.
it('closes a new confirm card on Escape', async () => {
  const main = await showIsland({ question: 'Send it?', choices: ['Yes', 'No'] })
  await field.click()
  await userEvent.keyboard('{Escape}')
  expect(main.calls(IPC_DOMAIN.island, 'jarn:island:cancelTask')).toHaveLength(1)
})

// Only the words before the first quotation mark can name the recipient, so "Hi Mara Lind" inside
// the message does not hide the "To" line. A single file is target, item and body at once and is
// shown once, as the target. With two files the list holds the target, so the line above names
// only the channel. "is?" ends the question merely as part of "this?", so it still counts as a
// text of its own.
it.each([
  [
    'a message',
    { effect: 'send', channel: 'On screen', target: 'Chat', recipient: 'Mara Lind' },
    'Send this in Chat? "Hi Mara Lind"',
    ['To Mara Lind', 'On screen · Chat'],
  ],
  [
    'a recipient that the question names',
    { effect: 'send', target: 'Chat', recipient: 'Mara Lind' },
    'Send this to Mara Lind?',
    ['Chat'],
  ],
  [
    'a file',
    { effect: 'delete', channel: 'Files', target: '~/a.txt', items: ['~/a.txt'], body: '~/a.txt' },
    'Want me to move this to the Trash?',
    ['Files · ~/a.txt'],
  ],
  [
    'several files',
    { effect: 'delete', channel: 'Files', target: '~/a.txt', items: ['~/a.txt', '~/b.txt'] },
    'Want me to move these 2 to the Trash?',
    ['Files', '~/a.txt', '~/b.txt'],
  ],
  ['a text that ends the question by chance', { effect: 'send', body: 'is?' }, 'Okay to send this?', ['is?']],
])('shows each fact of a confirmation once: %s', async (_name, facts, summary, lines) => {
  // The facts come last so that a row can replace `body`. Otherwise it equals the summary and must
  // not be shown a second time.
  const loopConfirm = { title: 'Confirm', summary, body: summary, ...facts }
  await showIsland({ question: summary, choices: ['Yes', 'No'], loopConfirm })
  await expect.element(page.getByText(summary, { exact: true })).toBeVisible()
  // The facts stand right after the question. If there are none, the list is empty and the
  // comparison fails instead of the lookup.
  const shown =
    document.querySelector('[data-question]')?.nextElementSibling?.querySelectorAll('p, pre, li') ?? []
  expect([...shown].map(({ textContent }) => textContent)).toEqual(lines)
})

/**
 * The id also sets `taskId` and the summary, so the recorded calls show which card was answered.
 * The one editable field gives the "Edit Text" button.
 */
const card = (id: string): ConnectorWriteCard => ({
  id,
  taskId: `connector:${id}`,
  service: 'Slack',
  action: 'Send message',
  summary: `Send ${id}?`,
  details: [],
  moreFields: 0,
  fields: [{ key: 'text', path: ['text'], label: 'Text', value: 'Hi', full: 'Hi', editable: true }],
  moreEditable: 0,
  untrusted: false,
  expiresAt: 0,
})

it('sends one answer per write card, again after a refusal, and afresh for the next card', async () => {
  const mailboxAnswer = vi
    .fn()
    .mockResolvedValueOnce({ delivered: false, detail: 'Timed out.' })
    .mockResolvedValue({ delivered: true })
  const main = await showIsland({ writeConfirm: card('a') }, { bridge: { jarnIsland: { mailboxAnswer } } })
  await button('No').click()
  await expect.element(page.getByText('Timed out.')).toBeVisible()
  // The second click and the Close after it, which would otherwise send a no, both meet the lock
  // of the delivered yes.
  await button('Yes').dblClick()
  await button('Close').click()
  main.update({ writeConfirm: card('b') })
  await button('No').click()
  expect(mailboxAnswer.mock.calls).toEqual([
    ['connector:a', 'No'],
    ['connector:a', 'Yes'],
    ['connector:b', 'No'],
  ])
})

it('blocks a yes from the start of an edit until the changed card arrives', async () => {
  // The saved edit returns another id, so the editor stays open and keeps Yes blocked until
  // `main.update` brings card b.
  const editWrite = vi.fn().mockResolvedValue({ ok: true, card: card('b') })
  const main = await showIsland({ writeConfirm: card('a') }, { bridge: { jarnConnectors: { editWrite } } })
  await button('Edit Text').click()
  const field = page.getByRole('textbox', { name: 'Text' })
  await field.fill('Hello')
  // This Escape takes back the conversion of an input method.
  const takesBack = new KeyboardEvent('keydown', { key: 'Escape', isComposing: true, bubbles: true })
  // If this were taken for a cancel, the editor would close and there would be no Save to click.
  field.element().dispatchEvent(takesBack)
  await button('Save').click()
  expect(editWrite.mock.calls).toEqual([['a', [{ path: ['text'], value: 'Hello' }]]])
  await expect.element(button('Yes')).toBeDisabled()
  await expect.element(button('No')).toBeEnabled()
  main.update({ writeConfirm: card('b') })
  await expect.element(button('Yes')).toBeEnabled()
})
