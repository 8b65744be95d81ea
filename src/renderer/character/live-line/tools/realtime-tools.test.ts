/*
 * Runs the voice model's tool calls against an opened page with a live line, and checks both the
 * text the model is told and what actually left the page. Most cases concern answer_step, where
 * the model's argument alone must not approve anything: the tests vary what the user said, when
 * they began saying it and which card was up. User speech is simulated by a partial, which marks
 * its beginning, followed by the finished turn.
 */
import { expect, it } from 'vitest'
import { NOTIFY_IPC } from '../../../../shared/ipc/daily.ts'
import { IPC_DOMAIN } from '../../../../shared/ipc/ipc.ts'
import { MAILBOX_IPC } from '../../../../shared/ipc/mailbox.ts'
import { openWithLine } from '../host/line-window.testing.ts'

// Blank, missing and null arguments all become empty text before a tool sees them. The
// "constructor" row guards the own-property lookup, since a plain object inherits a function of
// that name.
it.each([
  ['start_task', { ask: ' ' }, 'failed: no task named'],
  ['nudge_task', {}, 'failed: empty steer'],
  ['answer_step', { text: null }, 'failed: empty answer'],
  ['deep_explain', {}, 'failed: nothing to explain'],
  ['stop_task', {}, 'stopped'],
  ['constructor', {}, 'unknown tool'],
])('%s with %j starts nothing and answers %j', async (name, args, result) => {
  const page = await openWithLine()
  expect(await page.tool(name, args)).toBe(result)
  expect(page.said()).toEqual([])
})

it("starts a task with the user's words and the model's reading, and ignores an echo of what Jarn said", async () => {
  const page = await openWithLine()
  const args = { ask: 'open the budget', said: 'the budget please', app: 'Numbers' }
  expect(await page.tool('start_task', args)).toBe('started: open the budget')
  // Jarn has to say the line first, and the task has to be active, for the next ask to count as an
  // echo.
  page.app.controller.speaker.voice('Opening the budget in Numbers.')
  expect(await page.tool('start_task', { ask: 'opening the budget in numbers' })).toMatch(/^noop: /)
  // The list must match in length too, so the echo added no second request.
  expect(page.requests()).toMatchObject([
    { said: 'the budget please', reading: 'open the budget; app: Numbers', via: 'voice' },
  ])
})

type Step = 'card' | `begins ${string}` | `says ${string}`

// The columns are the case, the steps in order, the text the model passes and the verdicts that
// result. An empty list means that nothing was decided, while [false] is a decline, which needs no
// word from the user.
it.each<[string, Step[], string, boolean[]]>([
  ['the user said yes to the card', ['card', 'begins yes', 'says yes please'], 'yes', [true]],
  ['the user repeated what the card asks', ['card', 'begins yes', 'says yes, delete them'], 'yes', [true]],
  ['the user said nothing', ['card'], 'yes', []],
  ['the user said nothing, and the model repeats the card', ['card'], 'delete them', []],
  ['the user said nothing, and the model picks the first choice', ['card'], 'the first one', []],
  ['the user said something else', ['card', 'begins who', 'says who is it for'], 'Yes', []],
  ['the yes came before the card', ['begins yes', 'says yes', 'card'], 'yes', []],
  ['the yes began before the card', ['begins yes', 'card', 'says yes'], 'yes', []],
  ['the yes was for the card before', ['card', 'begins yes', 'says yes', 'card'], 'yes', []],
  ['the model declines', ['card'], 'no', [false]],
])('answer_step when %s', async (_, steps, text, verdicts) => {
  const page = await openWithLine({ handsFree: true })
  await page.ask('send hello in Chat')
  for (const [index, step] of steps.entries()) {
    const words = step.replace(/^\S+ /, '')
    // The step index gives a second card its own id, so a yes to card-0 cannot count for card-3.
    if (step === 'card') page.showCard({ confirm_id: `card-${index}` })
    else if (step.startsWith('begins')) page.line.on.onUserPartial(words)
    else page.line.on.onTurn({ role: 'user', text: words, at: 0 })
  }
  // A decline is also passed along, so the length of the list matters here and not its value.
  expect(await page.tool('answer_step', { text })).toMatch(verdicts.length > 0 ? /^passed along/ : /^failed/)
  expect(page.verdicts().map(({ yes }) => yes)).toEqual(verdicts)
})

// The model passes "yes" in each row, so the outcome rests on the card's effect and the reading of
// the user's words. A reading of "Yes" approves the send card but not the delete card.
it.each([
  ['send', 'sounds good', 'Yes', [true]],
  ['send', 'who is it for', 'No', []],
  ['send', 'who is it for', '', []],
  ['delete', 'sounds good', 'Yes', []],
] as const)(
  'answer_step has the words of the user read for a card that would %s: "%s", read as "%s"',
  async (...row) => {
    const [effect, words, reading, verdicts] = row
    const page = await openWithLine({ handsFree: true })
    await page.ask('tidy my messages')
    page.showCard({ effect })
    page.line.on.onUserPartial(words)
    page.line.on.onTurn({ role: 'user', text: words, at: 0 })
    // The reading is queued before the tool call, which is what asks for it.
    page.readings.push(reading)
    await page.tool('answer_step', { text: 'yes' })
    await page.wait()
    expect(page.verdicts().map(({ yes }) => yes)).toEqual(verdicts)
    expect(page.island().question === '').toBe(verdicts.length > 0)
    // The one request is the opening ask; the user's reply did not start another task.
    expect(page.requests()).toHaveLength(1)
  },
)

// In the second row the model claims a yes that the user never gave, and no answer is sent.
it.each([
  ['yes, send it', 'yes', 'yes'],
  ['who is it for', 'yes', undefined],
  ['no', 'no', 'no'],
])(
  "answer_step passes the user's %j on to a service's card, not the model's %j",
  async (words, text, answer) => {
    const page = await openWithLine({ handsFree: true })
    page.main.emit(IPC_DOMAIN.background, MAILBOX_IPC.message, {
      id: 'm1',
      seq: 1,
      at: 0,
      taskId: 'connector:w1',
      source: 'connector',
      kind: 'question',
      text: 'Send message in Chat? Hello',
    })
    page.line.on.onUserPartial(words)
    page.line.on.onTurn({ role: 'user', text: words, at: 0 })
    expect(await page.tool('answer_step', { text })).toMatch(answer ? /^passed along/ : /^failed/)
    expect(page.main.calls(IPC_DOMAIN.background, MAILBOX_IPC.answer)).toEqual(
      answer ? [['connector:w1', answer]] : [],
    )
  },
)

// The timer speaks after the card appears, so the first "okay" belongs to the timer and the second
// to the card.
it('answer_step sends nothing for an "okay" to the end of a timer, also when the model calls it twice', async () => {
  const page = await openWithLine({ handsFree: true })
  await page.ask('send hello in Chat')
  page.showCard()
  page.main.emit(IPC_DOMAIN.background, NOTIFY_IPC.speak, 'Your timer is done.')
  await page.wait(3000)
  const results: string[] = []
  for (const _ of ['to the timer', 'to the card']) {
    page.line.on.onUserPartial('okay')
    page.line.on.onTurn({ role: 'user', text: 'okay', at: 0 })
    for (const text of ['yes', 'okay']) results.push(await page.tool('answer_step', { text }))
  }
  // Four results come from two turns with two calls each. The split removes the reason that
  // follows "failed:".
  expect(results.map((result) => result.split(':')[0])).toEqual([
    'failed',
    'failed',
    'passed along',
    'passed along',
  ])
  // Both calls for the second "okay" report success, yet the card gets a single verdict.
  expect(page.verdicts().map(({ yes }) => yes)).toEqual([true])
})
