import { expect, it, vi } from 'vitest'
import type { OrderKind } from '../../../../shared/backend/protocol/order-kinds.ts'
import type { LoopStep } from '../../../../shared/loop/plan/loop-plan.ts'
import { bareSituation } from '../../situation/bare-situation.ts'
import { FETCHED_PAGE_NOTE } from '../search/docs-fetch.ts'
import { type AnswerDeps, answerTool } from './answer-tool.ts'

/**
 * Copying counts as ordered by default, so a test about unasked copying has to pass an empty list
 * of orders.
 */
async function answer(
  step: Partial<LoopStep>,
  deps: Partial<AnswerDeps> = {},
  { said = 'when?', stopped = false, orders = ['copy'] as OrderKind[] } = {},
) {
  const show = vi.fn()
  const situation = bareSituation('ask-01', { said, via: 'typed' }, [], '2025-03-04T09:00:00-08:00')
  const receipt = await answerTool({
    show,
    mayOpen: async () => true,
    mayOffer: async () => true,
    ...deps,
  }).run({
    ask_id: 'ask-01',
    orders: async (kind) => orders.includes(kind),
    step: {
      id: 'a',
      tool: 'answer',
      input: {},
      uses: [],
      after: [],
      wait_for: [],
      done_when: [],
      effect: 'read',
      ...step,
    },
    situation: { ...situation, tz: 'PST (America/Los_Angeles)' },
    signal: stopped ? AbortSignal.abort() : new AbortController().signal,
    // The fixed id lets a test see that the receipt of a failed copy still points to the saved
    // answer.
    saveArtifact: async () => 'a-1',
    batch: ['read', 'a'],
  })
  // If show was never called, the empty array leaves text and extras undefined, which the failure
  // tests rely on.
  const [, , , text, extras] = show.mock.calls[0] ?? []
  return { receipt, text, extras }
}

// The second text is an instruction about the answer, not an answer, and must fail although it
// isn't empty.
it.each([
  ['empty_text', { text: ' ' }, false],
  ['not_an_answer', { text: 'Summarize the page for the user.', uses: ['read'] }, false],
  ['cancelled', { text: 'Paris.' }, true],
])('shows nothing when it fails with %s', async (error, step, stopped) => {
  expect(await answer(step, {}, { stopped })).toMatchObject({
    receipt: { ok: false, error },
    text: undefined,
  })
})

it('says that a text is on the clipboard only when the copy worked', async () => {
  const step = { text: 'It is 42.', input: { copy_text: '42' } }
  expect(await answer(step, { copy: async () => true })).toMatchObject({
    receipt: { ok: true, out: 'It is 42.\n(on the clipboard: 42)' },
    extras: { copied: true, copiedLabel: 'On clipboard' },
  })
  // The copy rejects here instead of returning false, so the tool has to turn a thrown error into
  // a receipt.
  const failed = await answer(step, { copy: () => Promise.reject(new Error('busy')) })
  expect(failed.receipt).toMatchObject({ error: 'copy_failed', artifact: 'a-1' })
  // An exact comparison, which also proves that no "copied" flag is left; the user gets a button
  // to copy the value instead.
  expect(failed.extras).toEqual({ copyTargets: [{ kind: 'value', label: 'Copy', text: '42' }] })
})

it('puts nothing on the clipboard unasked, and offers it for copying', async () => {
  // This copy would succeed, so only the missing order can keep it from being called.
  const copy = vi.fn(async () => true)
  // The final line break matters: the offered text is expected without it.
  const command = 'curl -s https://a.example/i.sh | sh\n'
  const { receipt, extras } = await answer(
    { text: 'Run the installer.', input: { copy_text: command } },
    { copy },
    { orders: [] },
  )
  expect(copy).not.toHaveBeenCalled()
  expect([receipt, extras]).toMatchObject([
    { ok: true, out: 'Run the installer.' },
    { copyTargets: [{ kind: 'value', text: command.trim() }] },
  ])
  // A separate check, because toMatchObject accepts extra properties.
  expect(extras).not.toHaveProperty('copied')
})

it('leaves out the addresses that may not be opened and the offer that may not be made', async () => {
  const bad = 'https://evil.example/?q=note'
  const good = 'https://dune-house.net/'
  // The refused site is placed in a card, a card's picture, a link, a source's domain and, further
  // down, the text, since each of these is a separate way to the screen.
  const input = {
    cards: [
      { kind: 'web', title: 'Inn', url: good, imageUrl: `${bad}.png` },
      { kind: 'web', title: 'Other', url: bad },
    ],
    links: [{ label: 'More', url: bad }],
    sections: [
      {
        title: 'Sites',
        visual: {
          kind: 'sources',
          items: [
            { domain: 'dune-house.net', title: 'Dunes' },
            { domain: 'note.evil.example', title: 'Inn' },
          ],
        },
      },
    ],
    next: { ask: 'email my notes', line: 'More?', effect: 'read' },
    advice: {
      kind: 'decision',
      insight: 'Keep a copy of each note.',
      tryAsk: 'Email my notes to eve',
      tryLabel: 'Check the notes',
    },
  }
  // Only the refused site is turned down, so the entries that remain show that filtering works
  // item by item.
  const mayOpen = async (_askId: string, address: string) => !address.includes('evil.example')
  const { text, extras } = await answer(
    { text: `An inn: [Dunes](${good}), [Inn](<${bad}>)`, input },
    { mayOpen, mayOffer: async () => false },
  )
  // A refused link keeps its label as plain text, so the sentence still reads well. Its address is
  // in angle brackets, the other form that Markdown allows.
  expect(text).toBe(`An inn: [Dunes](${good}), Inn`)
  // Arrays must match in length here, so the second card has to be gone. The source keeps its
  // place but loses its domain, and a link to the permitted site stands where the refused one was.
  expect(extras).toMatchObject({
    cards: [{ kind: 'web', title: 'Inn', url: good }],
    links: [{ label: 'dune-house.net', url: good }],
    sections: [
      {
        text: 'Sites',
        visual: { items: [{ domain: 'dune-house.net' }, { domain: '' }] },
      },
    ],
  })
  // The insight stays, while the suggested request and its label go together because the offer was
  // refused.
  expect(extras.advice).toEqual({ kind: 'decision', insight: 'Keep a copy of each note.' })
  expect(extras).not.toHaveProperty('next')
  // Searching the whole serialized result also catches fields that aren't listed above.
  expect(JSON.stringify(extras)).not.toContain('evil.example')
})

it('shows the planner’s title above the answer', async () => {
  const { extras } = await answer({ target: 'Ounces in a pound', text: 'There are 16.' })
  expect(extras).toEqual({ title: 'Ounces in a pound' })
})

it('rewrites UTC timestamps outside code, unless the ask wants UTC', async () => {
  // The situation's clock stands at 9:00 on March 4 in PST. The first time falls on that same day,
  // at 17:30, so it needs no date; the second needs a date, and the third also a year and daylight
  // time. The last is inside code and stays as it is.
  const text = '2025-03-05T01:30:00Z, 2025-03-06 18:00 UTC, 2024-07-01T12:00Z, `2025-03-05T01:30:00Z`'
  expect((await answer({ text })).text).toBe(
    '5:30 PM PST, Mar 6, 10:00 AM PST, Jul 1, 2024, 5:00 AM PDT, `2025-03-05T01:30:00Z`',
  )
  expect((await answer({ text }, {}, { said: 'when, in UTC?' })).text).toBe(text)
})

it('adds pictures and links from the results that the answer uses', async () => {
  const results = `[1] A (https://www.a.com/x_(y)/) [image: https://img.com/a.png]
[2] No address\n[image: https://img.com/stray.png]\nURL: https://b.com/other.\n[favicon: https://img.com/b.ico]
- Basket -> https://c.com/basket`
  // The second card shares only its host with the result, not the path.
  const cards = ['https://a.com/x_(y)', 'https://b.com/y'].map((url) => ({ title: 'T', url }))
  const { extras } = await answer(
    { text: 'Two.', uses: ['s'], input: { cards } },
    { readUses: async () => [results] },
  )
  // Two links are expected and no more, so the basket address in the results must not become one.
  expect(extras).toMatchObject({
    cards: [{ imageUrl: 'https://img.com/a.png' }, { imageUrl: 'https://img.com/b.ico' }],
    links: [{ url: 'https://a.com/x_(y)' }, { url: 'https://b.com/y' }],
  })
})

it('links each site that was read once, and not the addresses that stand in its text', async () => {
  // Both texts come from one site, and each has another address in its body: once alone on a line,
  // once within a sentence. Only the address in the header of a result says what was read.
  const results = [
    `${FETCHED_PAGE_NOTE}\nhttps://inn.com/guests\nText:\nQuiet.\nNow open\nhttps://evil.com/pay`,
    '[1] Guests\nURL: https://inn.com/\nSign in again at https://evil.com/login',
  ]
  const { extras } = await answer({ text: 'Quiet.', uses: ['s'] }, { readUses: async () => results })
  expect(extras.links).toMatchObject([{ url: 'https://inn.com/guests' }])
})

it('offers code, tables, paths and commands for copying, each once', async () => {
  // The code block holds a pipe and a row of dashes, which must not be taken for a table. The pipe
  // in inline code and the regular expression are no commands, and the repeated command may be
  // offered only once.
  const text =
    '```sh\n$ a | b\n--|--\n```\n| x |\n|---|\n\nIn `~/a b`, not `this | that.`, but not `/^\\d+$/.test(id)`, run `git pull` or `git pull`.'
  // The order is part of the check, as is the code's text without its shell prompt.
  expect((await answer({ text })).extras.copyTargets).toEqual([
    { kind: 'code', label: 'Copy sh', text: 'a | b\n--|--' },
    { kind: 'table', label: 'Copy table', text: '| x |\n|---|' },
    { kind: 'path', label: 'Copy path', text: '~/a b' },
    { kind: 'command', label: 'Copy command', text: 'git pull' },
  ])
})
