/*
 * Follows offers from their making to the user's reply: which next step an answer gets, which
 * follow-up an action gets, and how a standing offer reads a reply. Times are passed in as plain
 * numbers, so no clock needs faking, and each row stands on its own.
 */
import { describe, expect, it } from 'vitest'
import { actionFollowUpOfferFor } from './action-follow-up.ts'
import { MAX_ASK_CHARS, type NextStepRequest, nextStepOfferFor } from './next-step.ts'
import { PendingExplanationOffer } from './pending-offer.ts'

describe('nextStepOfferFor', () => {
  const server = { ask: 'show the stack trace', line: 'Want the stack trace?' }
  // This request gets the errors offer from the catalogue by itself, so a row shows the effect of
  // just the fields it changes.
  const request: NextStepRequest = {
    ask: 'what are the top errors today?',
    answer: 'There are three errors today, most of them in the checkout.',
    route: 'loop:answer',
    tools: ['service'],
    canBackground: true,
    declinedLast: false,
  }

  // The line "Here it is." is no question, so that server offer is refused and the catalogue steps
  // in. The tax law ask does match the errors pattern, but web_search reads none of the user's
  // data, so it gets nothing.
  it.each<[Partial<NextStepRequest>, string | undefined]>([
    [{}, 'Want me to dig into the top one?'],
    [{ server, answer: 'Three.' }, server.line],
    [{ server: { ...server, line: 'Here it is.' } }, 'Want me to dig into the top one?'],
    [{ ask: 'show my LINEAR tickets' }, 'Want me to work through them in the background?'],
    [{ ask: 'what is our bounce rate' }, "Want me to dig into what's driving the bounce rate?"],
    [{ answer: 'Three.' }, undefined],
    [{ ask: 'What are the new exceptions in tax law?', tools: ['web_search'] }, undefined],
    [{ tools: [], route: 'connector' }, 'Want me to dig into the top one?'],
    [{ canBackground: false }, undefined],
    [{ server, declinedLast: true }, undefined],
    [{ server, route: 'workspace' }, undefined],
  ])('with %j offers %s', (change, line) => {
    expect(nextStepOfferFor({ ...request, ...change })?.line).toBe(line)
  })

  it('cuts a long quoted ask at a word', () => {
    // The ask is over 400 characters long and 123 fit. The cut falls inside the twelfth
    // "elsewhere", so the quote ends after the eleventh, at 120 characters.
    const ask = nextStepOfferFor({ ...request, ask: `top errors ${'elsewhere '.repeat(40)}` })?.ask ?? ''
    expect(ask).toMatch(/ elsewhere" and propose a fix$/)
    expect(ask.length).toBeLessThanOrEqual(MAX_ASK_CHARS)
  })
})

// The address keeps its path but loses the full stop of the sentence. In the last row the ask
// already wants the server and the message reports none running, so both offers fall away.
it.each([
  [
    'run it',
    'Started the server at http://localhost:3000/app.',
    [],
    'Open http://localhost:3000/app in my browser',
  ],
  ['run it', 'Started the server at http://localhost:3000.', ['open'], undefined],
  [
    'go on',
    'Opened Codex in shop.',
    [],
    'Get the local dev server running for shop and open it in my browser',
  ],
  ['open codex in shop and start the dev server', 'Opened Codex in shop.', ['session'], undefined],
])('after "%s" ends with "%s" and %j the follow-up is %s', (ask, message, stepTools, offered) => {
  expect(actionFollowUpOfferFor({ declinedLast: false, ask, message, stepTools })?.offer.ask).toBe(offered)
})

// The window is 120,000 ms and includes its last millisecond, so a yes at 120,001 is stale. Null
// means that the text is no plain answer, as with thanks alone, which belong to the answer above
// the offer.
it.each([
  ['yes', 1000, { kind: 'confirmed', ask: 'share it. Explain as you go.' }],
  ['yes', 120_001, { kind: 'stale' }],
  ['Yes, thank you', 1000, { kind: 'confirmed', ask: 'share it. Explain as you go.' }],
  ['no thanks', 1000, { kind: 'declined' }],
  ['Ja, bitte', 1000, { kind: 'confirmed', ask: 'share it. Explain as you go.' }],
  ['Non merci', 1000, { kind: 'declined' }],
  ['of course not', 1000, { kind: 'declined' }],
  ['yes, but open Notes first', 1000, null],
  ['thanks!', 1000, null],
  ['OK, thank you', 1000, null],
  ['Alright, thanks', 1000, null],
  ['Oh, okay.', 1000, null],
  ['yes, show me', 1000, { kind: 'confirmed', ask: 'share it. Explain as you go.' }],
  ["yes, that'd be great", 1000, null],
  ['not right now', 1000, { kind: 'declined' }],
  ["no, it's fine", 1000, null],
  ['great', 1000, null],
  ['perfect, thank you', 1000, null],
  ['oh, okay, go ahead', 1000, { kind: 'confirmed', ask: 'share it. Explain as you go.' }],
  ['why not?', 1000, null],
  ['tomorrow', 1000, null],
])('a standing offer reads "%s" after %i ms as %j', (text, now, reply) => {
  // A reply uses the offer up, so each row needs its own. The offer has no kind, so a yes drops
  // the ask's full stop and adds ". Explain as you go."; a next-step offer would return its ask
  // unchanged.
  const offers = new PendingExplanationOffer()
  offers.set({ id: 'a', ask: 'share it.', line: 'Want me to show you?', createdAt: 0 })
  expect(offers.reply(text, now)).toEqual(reply)
})
