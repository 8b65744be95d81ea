/*
 * Pins down whose words a task runs with, the user's or the model's. One table drives
 * authoritativeTaskArgs through decide, with the user's turn, the model's arguments, the
 * surrounding state and the exact arguments expected in each row. The tests after it cover an
 * outdated turn and then the helpers beneath the decision, for spoken domains, names and
 * restatements, where single words tip the result.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { writeEnvelope } from '../../../../../shared/asks/envelope.ts'
import { authoritativeTaskArgs, type TaskArgs } from './authority.ts'
import { restatesLatestAsk } from './restatement.ts'
import { spokenDomainFromModel } from './spoken-domains.ts'
import { namesIn } from './word-sets.ts'

// Vitest runs a function returned from beforeEach as cleanup, and a mock is itself a function, so
// void keeps the spy from being returned.
beforeEach(() => void vi.spyOn(console, 'log').mockImplementation(() => {}))

/**
 * Index 5 is the options parameter, so inserting a parameter before it would change this type. The
 * goal is a parameter of its own and is added so that a row can state both in one object.
 */
type Setting = NonNullable<Parameters<typeof authoritativeTaskArgs>[5]> & { goal?: string }

/**
 * The three equal numbers make the turn count as the current one that the model is answering. If
 * one of them differed, the user's words would be ignored.
 */
const decide = (text: string, args: TaskArgs, { goal, ...options }: Setting = {}) =>
  authoritativeTaskArgs(args, { text, commitSeq: 2 }, 2, 2, goal, options)

/**
 * The punctuation of the proposal decides the rows that use this: after "?" a yes already confirms
 * the deletion, after "." the result carries confirm '1'.
 */
const afterProposal = (proposal: string) => ({
  goal: writeEnvelope(['tidy my desktop', 'yes'], { proposal }),
})
/**
 * The user's turn says "that one", so the envelope carries a referent. The model's ask must then
 * restate the user's words and add no place, which is not demanded of an envelope without a
 * referent.
 */
const ABOUT_REPORT = writeEnvelope(['put that one in the quarterly budget folder'], {
  referent: 'I found it.',
})

// The rows for "close it" turn on word counts. It has two words, so the model's ask needs at least
// four: "close the Notes window" is kept, "close a window" is not. In the rows for "book a table"
// the added name decides: Luigi occurs in the conversation and is kept, Mario does not, so the
// user's words win.
it.each<[string, said: string, model: TaskArgs, Setting, expected: TaskArgs]>([
  [
    'replaces a paraphrase and its additions with the user’s words',
    'open Notes',
    { ask: 'Open the Notes app and make a note', app: 'Notes', url: 'x', task: 'y', said: 'make a note' },
    {},
    { ask: 'open Notes' },
  ],
  [
    'takes the model’s spelling of a domain',
    'open example dot com',
    { ask: 'open example.com in the browser', app: 'Safari' },
    {},
    { ask: 'open example.com' },
  ],
  ['drops a complaint', 'That didn’t work. Open Mail.', { ask: 'open mail' }, {}, { ask: 'Open Mail.' }],
  [
    'marks an acknowledgement',
    'okay',
    { ask: 'open Notes' },
    { resolution: { kind: 'ack', reason: 'nothing offered' } },
    { ask: 'open Notes', noop: 'nothing offered' },
  ],
  [
    'asks for confirmation when a yes is bound to a risky goal',
    'yes',
    { ask: 'go on' },
    { resolution: { kind: 'ask', ask: 'delete the draft', binds: 'goal', reason: '' } },
    { ask: 'delete the draft', confirm: '1' },
  ],
  [
    'asks for no confirmation when a yes accepts an offer',
    'yes',
    { ask: 'go on' },
    { resolution: { kind: 'ask', ask: 'delete the draft', binds: 'offer', reason: '' } },
    { ask: 'delete the draft' },
  ],
  [
    'completes an accepted offer from the conversation',
    'yes',
    { ask: 'open a map of Lima' },
    {
      resolution: { kind: 'ask', ask: 'open a map', binds: 'offer', reason: '' },
      conversation: 'Jarn: The capital is Lima. Want me to open a map?',
    },
    { ask: 'open a map of Lima' },
  ],
  [
    'adds no deletion to an accepted offer',
    'yes',
    { ask: 'open a map of Lima and delete the old one' },
    {
      resolution: { kind: 'ask', ask: 'open a map', binds: 'offer', reason: '' },
      conversation: 'Jarn: The capital is Lima. Want me to open a map?',
    },
    { ask: 'open a map' },
  ],
  [
    'folds a correction into the prior ask',
    'no, I meant Safari',
    { ask: 'Safari' },
    { priorAsk: 'open Chrome', knownApps: ['Safari', 'Chrome'] },
    { ask: 'open Safari' },
  ],
  [
    'does not repeat the prior ask with a new one',
    'actually, pause it',
    { ask: 'pause the music' },
    { priorAsk: 'play some jazz' },
    { ask: 'pause the music' },
  ],
  [
    'runs the pending goal on an insistence',
    'just do it',
    { ask: 'do it' },
    { goal: 'open Mail' },
    { ask: 'open Mail' },
  ],
  [
    'asks for confirmation after a yes to a statement',
    'yes',
    { ask: 'delete the old screenshots' },
    afterProposal('I can delete the old screenshots.'),
    { ask: 'delete the old screenshots', confirm: '1' },
  ],
  [
    'takes a yes to a question as the confirmation',
    'yes',
    { ask: 'delete the old screenshots' },
    afterProposal('Shall I delete the old screenshots?'),
    { ask: 'delete the old screenshots' },
  ],
  [
    'keeps the model’s reading of several turns',
    'the blue one',
    { ask: 'open the blue folder' },
    { goal: writeEnvelope(['open the folder', 'the blue one']) },
    { ask: 'open the blue folder' },
  ],
  [
    'keeps a restatement of a turn that points back',
    'put that one in the quarterly budget folder',
    { ask: 'move to the quarterly budget folder' },
    { goal: ABOUT_REPORT },
    { ask: 'move to the quarterly budget folder' },
  ],
  [
    'passes the envelope on when the model added a place',
    'put that one in the quarterly budget folder',
    { ask: 'move to the quarterly budget folder in dropbox' },
    { goal: ABOUT_REPORT },
    { ask: ABOUT_REPORT },
  ],
  ['keeps the model’s ask for a go-ahead', 'run it', { ask: 'run tests' }, {}, { ask: 'run tests' }],
  ['keeps the model’s ask for pushback', 'Yes you can!', { ask: 'open Mail' }, {}, { ask: 'open Mail' }],
  [
    'keeps a resolved reference',
    'close it',
    { ask: 'close the Notes window' },
    {},
    { ask: 'close the Notes window' },
  ],
  [
    'takes the user’s words when nothing was resolved',
    'close it',
    { ask: 'close a window' },
    {},
    { ask: 'close it' },
  ],
  [
    'keeps an ask that was completed from the conversation',
    'book a table',
    { ask: 'book a table at Luigi' },
    { conversation: 'Jarn: Luigi is the closest.' },
    { ask: 'book a table at Luigi', said: 'book a table' },
  ],
  [
    'does not take the dictated text of a note for an ask',
    'buy eggs and milk',
    { ask: 'create a note saying buy eggs and milk' },
    { conversation: 'User: write a note\nJarn: What should it say?' },
    { ask: 'create a note saying buy eggs and milk', said: 'buy eggs and milk' },
  ],
  [
    'drops a name that the conversation does not hold',
    'book a table',
    { ask: 'book a table at Mario' },
    { conversation: 'Jarn: Luigi is the closest.' },
    { ask: 'book a table' },
  ],
])('%s', (_name, said, model, setting, expected) => {
  // toEqual fails on a leftover property, so a row also proves that the model's app or url was
  // dropped.
  expect(decide(said, model, setting)).toEqual(expected)
})

it('keeps the model’s arguments for an older turn, with a narration turned into a command', () => {
  const turn = { text: 'open Mail', commitSeq: 3 }
  const args = { task: "Okay, I'll open Notes now.", app: 'Notes' }
  // Turn 3 is current but the model was answering turn 2, so "open Mail" goes unused and app
  // survives.
  expect(authoritativeTaskArgs(args, turn, 3, 2, undefined)).toEqual({ ask: 'open Notes', app: 'Notes' })
  expect(authoritativeTaskArgs(args, turn, 4, 4, undefined)).toEqual({ ask: 'open Notes', app: 'Notes' })
})

// In the last two rows nothing changes: txt is not among the accepted endings, and other.com is
// not a domain that the model wrote.
it.each([
  ['go to "git hub that com", please', 'open https://www.github.com/home', 'go to "github.com", please'],
  ['compare a dot io and b dot dev.', 'compare (a.io) and b.dev.', 'compare a.io and b.dev.'],
  ['open notes dot txt', 'open notes.txt', 'open notes dot txt'],
  ['open other dot com', 'open example.com', 'open other dot com'],
])('writes the spoken domains of %j as the model did', (ask, modelAsk, expected) => {
  expect(spokenDomainFromModel(ask, modelAsk).ask).toBe(expected)
})

// "Then" follows a full stop and "I" has a single letter, so neither counts as a name. The
// possessive ending and the brackets are cut off.
it('finds names, but not the first words of sentences', () => {
  expect(namesIn('Send it to Paris. Then I call Berlin’s (Mayor)')).toEqual(['paris', 'berlin', 'mayor'])
})

// Of red, quarterly, budget, chart and slide, the first row keeps four, which is exactly 80
// percent, and the second keeps three. The other rows fail for what they add or change: a name, an
// unsaid deletion, a pointer, or three new words where two are the limit.
it.each([
  ['move the red quarterly budget chart', true],
  ['move the red quarterly chart', false],
  ['move the red quarterly budget chart to Keynote', false],
  ['delete the red quarterly budget chart', false],
  ['move the red quarterly budget chart there', false],
  ['move the big shiny new red quarterly budget chart', false],
])('judges whether %j restates the latest ask', (modelAsk, expected) => {
  expect(restatesLatestAsk('move the red quarterly budget chart slide', modelAsk)).toBe(expected)
})
