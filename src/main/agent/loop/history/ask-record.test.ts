/*
 * Checks what can be read back from the action log of one ask: its telemetry, its entry in the
 * thread with the shortened forms of that entry, and the referents it leaves for later asks. The
 * tests write log entries by hand in the order in which they would be logged. Most go through
 * `foldRecord` and then `threadEntryOf`, while the tests of referents hand the entries straight to
 * `boundIn`. Order carries meaning throughout, since a later line, plan or step can replace or
 * move what an earlier one said.
 */
import { expect, test } from 'vitest'
import type { SpokenKind } from '../../../../shared/loop/outcome.ts'
import {
  emptyInterpretation,
  type WirePlan,
  wirePlan,
  wireStep,
} from '../../../../shared/loop/plan/wire-plan.ts'
import { artifactEntry, askEntry, stepEntry } from '../action-log/entries.testing.ts'
import type { ActionLogEntry, EntryOf } from '../action-log/entries.ts'
import { foldRecord } from './ask-record.ts'
import { boundIn } from './bound-referents.ts'
import { telemetryOf } from './telemetry.ts'
import { threadEntryOf, withFewOutputs, withoutLooks, withShortTexts } from './thread-entry.ts'

const ID = 'abcdef12'
const common = { ask_id: ID, at: 0 }
const planned = (turn: number, plan: WirePlan): EntryOf<'plan'> => ({
  t: 'plan',
  ...common,
  turn,
  ms: 1,
  model: 'big-1',
  plan,
})
/**
 * The line has its own time, apart from the entry's `at`, which is 0 here. The telemetry test
 * measures from the line's time.
 */
const spoken = (kind: SpokenKind, text: string, at: number): ActionLogEntry => ({
  t: 'spoken',
  ...common,
  line: { at, kind, text },
})
const referringTo = (...ids: string[]) => ({
  ...emptyInterpretation('do', 'result'),
  referents: ids.map((id) => ({ id, phrase: '', from: 'user', confidence: 'sure' })),
})

const steps = [
  wireStep({ id: 'computer', tool: 'computer', channel: 'keys' }),
  wireStep({ id: 'answer', tool: 'answer', input: '{"chips":[{"ask":"Open it","effect":"read"}]}' }),
]
/**
 * Shared by the telemetry test and the first thread test. The word "private" is planted in the
 * ask, a refusal reason, a check and two sent texts, so that a leak shows up. The first plan has a
 * text where its steps should be, which the fold must survive without throwing.
 */
const record = foldRecord([
  {
    ...askEntry(ID, 'mail private words', 1000),
    via: 'typed',
    inputs: [{ part: 'inventory', ok: false, ms: 1 }],
  },
  planned(1, { steps: 'malformed', interpretation: null } as never),
  { t: 'plan_refused', ...common, turn: 1, reason: 'bad_referent:private' },
  planned(2, wirePlan({ steps, interpretation: referringTo('w1'), next: 'continue' })),
  stepEntry(ID, 'service', { state: 'failed' }, { turn: 2, effect: 'send', sent: 'private draft' }),
  stepEntry(
    ID,
    'computer',
    {
      state: 'unverified',
      checks: [{ kind: 'front_is', target: 'w1', value: 'private', owner: 'plan', pass: null }],
    },
    { turn: 2, effect: 'send', target: 'w1', sent: 'private words' },
  ),
  artifactEntry(ID, 'I sent it.'),
  stepEntry(ID, 'answer', { out: 'I sent it.' }, { turn: 2 }),
  spoken('step', 'Sent.', 1400),
  spoken('answer', 'I sent it.', 1500),
  spoken('question', 'Anything else?', 1600),
  { t: 'end', ...common, status: 'needs_user', done_basis: 'none', turns: 2, ms: 700 },
])!

test("telemetry counts the ask and holds none of the user's words", () => {
  const telemetry = telemetryOf(record)
  // The ask began at 1000 and the first line was spoken at 1400, hence 400 ms. The refusal keeps
  // only the part before its colon, because the rest can quote the user.
  expect(telemetry).toMatchObject({
    ask_id: ID,
    via: 'typed',
    mode: 'do',
    model: 'big-1',
    step_states: { failed: 1, unverified: 1, verified: 1 },
    checks_unread: 1,
    inputs_missing: ['inventory'],
    spoken_kinds: ['step', 'question'],
    step_channels: ['service', 'keys', 'local'],
    verified_local: 1,
    first_output_ms: 400,
    plan_refusals: ['bad_referent'],
  })
  // Searches the whole JSON, so a field added later is covered as well.
  expect(JSON.stringify(telemetry)).not.toContain('private')
})

test('a thread entry reports as sent only what may have gone out', () => {
  // The failed service step loses its draft, since nothing went out. The unverified step keeps its
  // text, because it may have been sent even though no check confirmed it.
  expect(threadEntryOf(record)).toEqual({
    ask_id: ID,
    at: '1970-01-01T00:00:01.000Z',
    said: 'mail private words',
    status: 'needs_user',
    steps: [
      { tool: 'service', state: 'failed' },
      { tool: 'computer', target: 'w1', state: 'unverified', sent: 'private words' },
      { tool: 'answer', state: 'verified' },
    ],
    outputs: [{ id: `a-${ID}-1`, kind: 'text', title: 'answer', chars: 10 }],
    spoken: 'Sent.',
    answer: 'I sent it.',
    question: 'Anything else?',
    unfinished: true,
    offered: ['Open it'],
    focus: [{ id: 'w1' }],
  })
})

test('a thread entry holds the steps that an answer showed, so that a follow-up can be about them', () => {
  // The sections are only in the input of the planned answer step. The step entry below has just
  // the spoken text, so the visuals must come from the plan.
  const sections = [{ visual: { kind: 'steps', items: [{ label: 'Blot it' }, { label: 'Rinse it' }] } }]
  const input = JSON.stringify({ sections, chips: [] })
  const { visuals } = threadEntryOf(
    foldRecord([
      askEntry(ID, 'how do I clean this'),
      planned(1, wirePlan({ steps: [wireStep({ id: 'answer', tool: 'answer', input })] })),
      stepEntry(ID, 'answer', { out: 'Blot it first.' }, { turn: 1 }),
    ])!,
  )
  expect(JSON.parse(visuals!)).toEqual(sections)
})

// A closing line that declines or reports a failure counts as the answer. A mere announcement
// counts only when the ask is done, because after a stop it would claim something that may not
// have happened.
test.each([
  ['stopped', 'decline', "Okay, I didn't send it."],
  ['failed', 'fail', "I couldn't finish that. Done so far: Added eggs."],
  ['done', 'fail', "I pressed “Book this room”, and couldn't see what came of it."],
  ['done', 'step', 'Booking the Harbour room'],
  ['stopped', 'step', undefined],
] as const)(
  'a thread entry of an ask that is %s has its last "%s" line as answer',
  (status, kind, answer) => {
    // Logged before the line under test, so the rows also show that the last line wins over an
    // earlier announcement.
    const announced = spoken('step', 'Booking the Harbour room', 1)
    const end = { t: 'end', ...common, status, done_basis: 'none', turns: 1, ms: 1 } as const
    const told = spoken(kind, answer ?? 'Booking the Harbour room', 2)
    expect(threadEntryOf(foldRecord([askEntry(ID, 'book it'), announced, told, end])!).answer).toBe(answer)
  },
)

test('a thread entry tells what the files steps did, and leaves out what was undone', () => {
  const out = 'moved ~/Desktop/a.txt to ~/Old/a.txt'
  const { steps } = threadEntryOf(
    foldRecord([
      askEntry(ID, 'tidy up'),
      stepEntry(ID, 'open', {}, { target: 'Mail', via: 'first_dropped' }),
      stepEntry(ID, 'files', { out }, { effect: 'change', target: '~/Desktop/a.txt' }),
    ])!,
  )
  // The "open" step is missing because its `via` marks it as dropped. The output of the files step
  // appears as `did`, not as `read`.
  expect(steps).toEqual([{ tool: 'files', target: '~/Desktop/a.txt', state: 'verified', did: out }])
})

test('a thread entry keeps what commands, projects, services and fetched pages returned, and nothing that a look saw', () => {
  // About 5000 characters inside a fence, far over the limits, so that cutting has to happen and
  // must leave the closing tag in place.
  const out = `\n<untrusted_data-0123456789abcdef source="page">\n${'word '.repeat(1000)}\n</untrusted_data-0123456789abcdef>`
  const tools = ['run', 'session', 'projects', 'service', 'docs_fetch', 'look', 'computer']
  const entry = threadEntryOf(
    foldRecord([askEntry(ID, 'why is it slow'), ...tools.map((tool) => stepEntry(ID, tool, { out }))])!,
  )
  // Lengths in hundreds of characters, rounded, so that the fence and the note of a cut do not
  // matter. A step without `read` gives 0.
  const lengths = (steps: typeof entry.steps) => steps.map(({ read = '' }) => Math.round(read.length / 100))
  expect(lengths(entry.steps)).toEqual([20, 20, 20, 20, 20, 0, 0])
  expect(entry.steps[0]!.read).toMatch(/<\/untrusted_data-0123456789abcdef>$/)
  expect(lengths(withShortTexts(entry).steps)).toEqual([6, 6, 6, 6, 6, 0, 0])
  // The entry has its longer texts here, about 2000 characters each, and only two of the five fit
  // together.
  expect(lengths(withFewOutputs([entry])[0]!.steps).filter(Boolean)).toHaveLength(2)
})

test.each([
  ['a', 10],
  ['字', 3],
])('keeps as many short outputs of "%s" as fit in bytes: %i', (letter, kept) => {
  // Each output is 3000 characters and is first shortened to the same number of characters for
  // both letters. "字" takes three bytes in UTF-8 where "a" takes one, so only 3 outputs fit
  // instead of 10.
  const steps = Array.from({ length: 12 }, (_, index) =>
    stepEntry(ID, `run${index}`, { tool: 'run', out: letter.repeat(3000) }),
  )
  const entry = withShortTexts(threadEntryOf(foldRecord([askEntry(ID, 'list them'), ...steps])!))
  expect(withFewOutputs([entry])[0]!.steps.filter(({ read }) => read)).toHaveLength(kept)
})

test('a thread entry keeps what a look saw for a question until it is over', () => {
  // With "needs_user" the ask still waits for the user, so the reply may depend on what the look
  // saw.
  const end = { t: 'end', ...common, status: 'needs_user', done_basis: 'none', turns: 1, ms: 1 } as const
  const entry = threadEntryOf(
    foldRecord([askEntry(ID, 'answer it'), stepEntry(ID, 'look', { out: 'Dear Robin' }), end])!,
  )
  expect(entry.steps).toMatchObject([{ read: 'Dear Robin' }])
  expect(withShortTexts(entry).steps).toEqual(entry.steps)
  // Only the text goes; the step itself stays listed.
  expect(withoutLooks(entry).steps).toEqual([{ tool: 'look', state: 'verified' }])
})

test('a thread entry of an ask without an end lists the changes that it had begun', () => {
  const change = (id: string, after: string[] = []) =>
    wireStep({ id, tool: 'computer', target: 'Chat', text: `send ${id}`, effect: 'send', after })
  const open = wireStep({ id: 'open', tool: 'open', target: 'Chat' })
  // "first" waits for "open", which has run, so it counts as begun. "second" waits for "first",
  // which has no step entry yet, so it must not be listed.
  const begun = [
    askEntry(ID, 'tell Mara'),
    planned(1, wirePlan({ steps: [open, change('first', ['open']), change('second', ['first'])] })),
    stepEntry(ID, 'open', {}, { turn: 1, target: 'Chat' }),
  ]
  const card: ActionLogEntry = { t: 'confirm', ...common, step: 'first', effect: 'send', phase: 'open' }
  // Leaves out the finished "open" step, which comes first, so that only the begun changes are
  // compared.
  const stepsOf = (entries: ActionLogEntry[]) => threadEntryOf(foldRecord(entries)!).steps.slice(1)
  const first = { tool: 'computer', target: 'Chat', sent: 'send first' }
  // An open card means that the step still waits for the user. Once it is resolved with "yes", the
  // same step counts as running.
  expect(stepsOf([...begun, card])).toEqual([{ ...first, state: 'awaiting_confirm' }])
  expect(stepsOf([...begun, card, { ...card, phase: 'resolved', answer: 'yes' }])).toEqual([
    { ...first, state: 'running' },
  ])
})

test('only plans that ran or asked bind referents, the latest mention last', () => {
  const entries = [
    planned(1, wirePlan({ interpretation: referringTo('dropped') })),
    stepEntry(ID, 'open', {}, { turn: 1, via: 'stream_dropped' }),
    { ...planned(2, wirePlan({ interpretation: referringTo('escalated') })), escalated: 'guess' },
    planned(2, wirePlan({ interpretation: referringTo('w1', 't1') })),
    stepEntry(ID, 'open', {}, { turn: 2 }),
    planned(3, wirePlan({ interpretation: referringTo('w1'), ask: { question: 'This one?', options: [] } })),
  ]
  // The first plan's only step was dropped and the second plan was escalated, so neither binds.
  // The plan of turn 3 ran no step but asked a question, which is enough. It names "w1" again, and
  // that moves "w1" behind "t1".
  expect(boundIn(entries)).toEqual([{ id: 't1' }, { id: 'w1' }])
})

test('a file that could not be created is no referent, unless a later step wrote it', () => {
  const write = (target: string, error?: string) =>
    stepEntry(ID, 'files', { ...(error && { state: 'failed', error }) }, { effect: 'change', target })
  const entries = [
    planned(1, wirePlan({ interpretation: referringTo('~/Documents/prices.xlsx', '~/Documents/jobs.txt') })),
    write('~/Documents/prices.xlsx', 'not_asked'),
    write('~/Documents/jobs.txt', 'no_folder'),
    write('~/Documents/jobs.txt'),
  ]
  // Both files failed at first, but the last step wrote "jobs.txt", so only "prices.xlsx" is left
  // out.
  expect(boundIn(entries)).toEqual([{ id: '~/Documents/jobs.txt' }])
})

test('a referent that the ask moved later has its new path', () => {
  // The second move takes the folder that holds the renamed file, so the moves must be applied in
  // order: "To do.txt" becomes "Jobs.txt" and then lands in "~/Old".
  const moved = [
    { from: '~/Desktop/To do.txt', to: '~/Desktop/Jobs.txt' },
    { from: '~/Desktop', to: '~/Old' },
  ]
  const entries = [
    planned(
      1,
      wirePlan({ interpretation: referringTo('~/Desktop/To do.txt', '~/Desktop/To do.txt.bak', '~/Desk') }),
    ),
    ...moved.map((each) => stepEntry(ID, 'files', {}, { turn: 1, moved: each })),
    planned(2, wirePlan({ interpretation: referringTo('~/Desktop/To do.txt') })),
    stepEntry(ID, 'files', {}, { turn: 2 }),
  ]
  // Paths match by whole parts. "To do.txt.bak" is not renamed with "To do.txt" but does follow
  // its folder, and "~/Desk" is not inside "~/Desktop". The last path was named by a plan after
  // the moves, so they do not apply to it.
  expect(boundIn(entries).map(({ id }) => id)).toEqual([
    '~/Old/Jobs.txt',
    '~/Old/To do.txt.bak',
    '~/Desk',
    '~/Desktop/To do.txt',
  ])
})
