/*
 * Pins the exact wording of what is said or shown about a background task, from the line at its
 * start through check-ins and sign-in questions to its outcome, card and peek line. Where a table
 * row holds only part of a task or prompt, the test body spreads it over defaults, so the row
 * names just the fields that matter to it. The functions are called directly and the current time
 * is passed in, so the cases share no changing state and need no fixed order.
 */
import { expect, test } from 'vitest'
import { backgroundTaskCardLines } from './card-lines.ts'
import { taskCheckInLine } from './check-in.ts'
import { backgroundOutcomeSpeech, backgroundSpeechTag } from './outcome.ts'
import { backgroundPeekLine } from './peek-line.ts'
import { type SignInPrompt, signInChoices, signInOptionOf, signInQuestionLine } from './sign-in.ts'
import { spokenOutcomeOf } from './spoken-outcome.ts'
import type { SpokenTask } from './spoken-task.ts'
import { backgroundAckLine } from './start-lines.ts'

// A failure is told by the class and message of its error: "ValueError: Bad input (at row 3)"
// becomes "a value error: bad input", without the stack or the parentheses. When the error names
// no class, the speech points to the card. A waiting task says its question in place of its
// summary, and changes that are not applied add a sentence saying so.
test.each<[SpokenTask, string]>([
  [
    {
      status: 'completed',
      summary: 'I checked the inbox.\nI checked the archive.\nI found 3 bills. In all I found 3 bills. More.',
    },
    'I checked the inbox and archive. I found 3 bills.',
  ],
  [
    { status: 'completed', workspaceChanges: true, summary: 'Fixed `src/a.ts`' },
    "Fixed a.ts. The changes are ready for you to review, and I haven't applied them.",
  ],
  [
    {
      status: 'completed',
      outcome: 'partial',
      summary: "The search timed out, so the invoice hasn't been located.",
    },
    "I got part of it done. I haven't found the invoice yet.",
  ],
  [
    { id: 'crew-7', status: 'completed', outcome: 'partial', summary: 'Two of three parts are done.' },
    'I got part of it done. Two of three parts are done.',
  ],
  [
    { status: 'completed', summary: '| Shop | Price |\n|---|---|\n| A | 5 |\n\nA is cheapest.' },
    'A is cheapest.',
  ],
  [
    { status: 'completed', summary: 'The build passes.\n\n- Changed a.ts\n- Changed b.ts' },
    'The build passes. Changed a.ts.',
  ],
  [{ status: 'completed', summary: 'Booked at https://a.example/x?y=1.' }, 'Booked at a.example.'],
  [{ status: 'canceled' }, 'I stopped before finishing.'],
  [{ status: 'waiting_for_input', summary: 'Two match.', question: 'Which **one**?' }, 'Which one?'],
  [
    {
      status: 'failed',
      error:
        'Traceback (most recent call last):\n  File "a.py", line 3\n    rows = read(the file)\nValueError: Bad input (at row 3)',
    },
    'It failed with a value error: bad input.',
  ],
  [
    { status: 'failed', error: "The build broke\nTypeError: No value (reading 'x')\n    at run (a.js:1:2)" },
    'The build broke. It failed with a type error: no value.',
  ],
  [{ status: 'failed', error: '#0 0x1f main' }, 'It failed with an error. The trace is on the card.'],
  [{ status: 'failed', summary: 'Read 3 files.' }, "That didn't work. Read 3 files."],
])('the outcome of %j is said as %j', (task, spoken) => {
  expect(backgroundOutcomeSpeech(task).spoken).toBe(spoken)
})

/**
 * The finding stands between a heading and a list of details. The first row below expects that one
 * sentence alone, with the path cut to its file name.
 */
const REPORT = `## Result

Fixed the failing test in \`src/cart.test.ts\`: the total now rounds to two decimals.

- \`src/cart.ts\`: rounds with \`toFixed(2)\`
- All 14 tests pass (\`npm test\`, exit code 0).`

// An exit code is cut out of a sentence that still says something without it, but the sentence
// goes as a whole when the exit code was its main news. A closing question outranks the sentence
// before it. Of an assignment only the variable's name may be spoken, as its value can be a
// secret.
test.each([
  [REPORT, 'Fixed the failing test in cart.test.ts: the total now rounds to two decimals.'],
  ['Updated three files:\n1. `a.ts`\n2. `b.ts`', 'Updated three files: a.ts, b.ts.'],
  ['I found two ways. The second is simpler. Take it?', 'I found two ways. Take it?'],
  ['All tests pass with exit code 0, confirming the fix.', 'All tests pass, confirming the fix.'],
  ['The command exited with code 0, confirming the fix. Jobs run again.', 'Jobs run again.'],
  ['I set STRIPE_SECRET_KEY=sk_live_abcdefghijk in `.env`.', 'I set STRIPE_SECRET_KEY in the dot env file.'],
  [
    'The file now reads "Install the package with npm, and then run the tests with Node 22." It builds.',
    'The file now has the new text. It builds.',
  ],
])('the summary %j is told as %j', (summary, told) => {
  expect(spokenOutcomeOf(summary)).toBe(told)
})

test('a long outcome is cut at a clause within the limit', () => {
  // The text runs to 328 characters. The first repeat of the clause ends at character 67, so with
  // a full stop the result has 68 and fits into 75. A second repeat would end at 99.
  const summary = `I renamed the constant in the cart, ${'and in each of its many callers '.repeat(9)}too.`
  expect(spokenOutcomeOf(summary, 75)).toBe(
    'I renamed the constant in the cart, and in each of its many callers.',
  )
  // An empty summary still has to give a whole sentence, so that the end of a task is not silent.
  expect(spokenOutcomeOf('')).toBe('The background task finished.')
})

test('the start of a task tells its goal, but not a whole brief', () => {
  expect(backgroundAckLine('shop', 'fix the failing test.')).toBe(
    "On it in the background for shop. Fix the failing test. I'll tell you when it's done.",
  )
  // This goal has 300 characters, so only its first sentence is repeated. The empty project name
  // must also drop the words "for ..." instead of leaving a gap.
  const brief = `Compare the three frameworks. ${'Look at their size and speed. '.repeat(9)}`
  expect(backgroundAckLine('', brief)).toBe(
    "On it in the background. Compare the three frameworks. I'll tell you when it's done.",
  )
})

test('a write that was only read back is uncertain, a failing check no success, and a paused task no completion', () => {
  // The status "completed" alone does not make a success: the connector's outcome here, and the
  // failed check below, take precedence over it.
  expect(backgroundSpeechTag({ id: '7', status: 'completed', connectorOutcome: 'read_back' })).toEqual({
    route: 'task-completion',
    kind: 'completion',
    taskState: 'uncertain',
    taskId: 'bg:7',
  })
  expect(backgroundSpeechTag({ status: 'completed', failedCheck: 'npm test' }).taskState).toBe('failed')
  // A paused task gets another route and kind, so its speech is not taken for a completion.
  // toEqual treats an undefined property as absent, so a taskId that is undefined would pass too.
  expect(backgroundSpeechTag({ status: 'paused' })).toEqual({
    route: 'routed-answer',
    kind: 'answer',
    taskState: 'dispatched',
  })
})

// The first word does not decide: "No problem" accepts, while "Yes, but not today" declines.
// Refusing only Arc picks the page where all three options are offered, but skips where the page
// was the only way. Undefined means that the reply picks no option, as when it asks for a browser
// that is not on offer.
test.each([
  ['Not now, thanks', 'skip', 'skip'],
  ['OK, leave it', 'skip', 'skip'],
  ['show me', 'show-jarn', 'show-jarn'],
  ["I'll sign in", 'user-browser', 'show-jarn'],
  ['Yes, but not today', 'skip', 'skip'],
  ['Sure!', 'user-browser', 'show-jarn'],
  ['No problem', 'user-browser', 'show-jarn'],
  ['yes, but not in Arc', 'show-jarn', 'skip'],
  ['No, in your window', 'show-jarn', 'show-jarn'],
  ["No, I don't use Arc", 'skip', 'skip'],
  ['yes, on my screen', 'show-jarn', 'show-jarn'],
  ['use Arc', 'user-browser', undefined],
  ['search for it', undefined, undefined],
])('the sign-in reply %j picks %j, and %j when only the page can be shown', (reply, withBrowser, without) => {
  // The prompt itself has no options, which stands for the case where only the page can be shown.
  // The first call adds all three.
  const prompt: SignInPrompt = { state: 'offered', host: 'a.example', app: 'Arc' }
  expect(signInOptionOf(reply, { ...prompt, options: ['user-browser', 'show-jarn', 'skip'] })).toBe(
    withBrowser,
  )
  expect(signInOptionOf(reply, prompt)).toBe(without)
})

test.each<[Partial<SignInPrompt>, string[]]>([
  [{}, ['Show me the page', 'Not now']],
  [{ state: 'showing', options: ['skip'] }, ["I'm done"]],
  [{ options: ['user-browser', 'skip'] }, ['Sign in in Arc', 'Skip signing in']],
])('the sign-in question %j offers %j', (fields, choices) => {
  expect(signInChoices({ state: 'offered', host: 'a.example', app: 'Arc', ...fields })).toEqual(choices)
})

// Only a sign-in in Jarn's own window that is not marked as by hand promises to go on unasked. The
// other two ask the user to say when they are done.
test.each<[Partial<SignInPrompt>, string]>([
  [{}, "in the window I opened. I'll pick up when you're done."],
  [{ isByHand: true }, "in the window I opened. Tell me when you're done."],
  [{ where: 'user-browser', app: 'Arc' }, "in Arc. Tell me when you're done."],
])('the user is told who ends the sign-in %j', (fields, line) => {
  expect(signInQuestionLine({ state: 'showing', host: 'a.example', ...fields })).toBe(
    `Sign in to a.example ${line}`,
  )
})

test('a card lists three skipped items with their sizes, and nothing that belongs to another status', () => {
  // Half a million bytes must show as 1 MB and 2.5 million as 3 MB, while 1.2 billion keeps its
  // decimal as 1.2 GB. The fourth item is only counted.
  const skipped = [5e5, 2.5e6, 1.2e9, 3e6].map((bytes, at) => ({ path: 'abcd'[at]!, bytes }))
  const task: SpokenTask = {
    status: 'completed',
    activity: 'Reading',
    budgetStop: { kind: 'paused' },
    heldCommand: { command: 'rm' },
    workspaceContract: { kind: 'folder', skipped },
  }
  // The first line is left out of the comparison. The rest must match in full, so a line about the
  // activity, the budget or the held command would fail the test.
  expect(backgroundTaskCardLines(task).slice(1)).toEqual([
    'Not copied: a (1 MB), b (3 MB), c (1.2 GB) and 1 more.',
  ])
})

const NOTES = { kind: 'app', app: 'Notes', display: 'Notes' } as const

// The other tasks are mentioned while this one is running or paused, but not once it has ended.
// The browser output breaks off inside its JSON, so parsing it as a whole would fail, yet the
// title and host must still be found. The changes that wait and the failing check are told before
// the summary, so that "Fixed it." does not mislead.
test.each<[Partial<SpokenTask>, string]>([
  [{}, 'Find a hotel: still working, getting started. 2 other tasks are running too.'],
  [
    {
      steps: [
        {
          command: 'browser',
          label: 'reading prices',
          output: '{"url":"https://www.a.example/x","title":"Rooms","te',
        },
      ],
    },
    'Find a hotel: still working, reading prices, Rooms on a.example. 1 step so far, 3 minutes in. 2 other tasks are running too.',
  ],
  [{ status: 'completed', spokenSummary: 'Two are free' }, 'Find a hotel is done. Two are free.'],
  [
    { status: 'completed', workspaceChanges: true, summary: 'Fixed it.', failedCheck: 'npm test' },
    'Find a hotel has ended, but its changes are not in your project yet, and a check still fails. Fixed it.',
  ],
  [
    { status: 'completed', success: 'partial', summary: 'Found one.' },
    'Find a hotel has ended, but only a part of it is done. Found one.',
  ],
  [
    { status: 'paused', summary: 'Paused' },
    'Find a hotel is paused. Resume it from its card. 2 other tasks are running too.',
  ],
  [
    { status: 'failed', summary: "I couldn't find one: the site does not answer." },
    "Find a hotel stopped: I couldn't find one: the site does not answer.",
  ],
  [
    { status: 'completed', summary: 'Two are free ([Inn](https://a.example/x)).' },
    'Find a hotel is done. Two are free.',
  ],
  [
    { status: 'completed', summary: 'Two are free.', deliver: NOTES },
    'Find a hotel is done. Its result goes into Notes once you pause. Two are free.',
  ],
])('the check-in of %j', (fields, line) => {
  // The task starts at the epoch, so a current time of 180,000 ms makes it 3 minutes old. The
  // fields come last so that a row can replace the running status.
  const task: SpokenTask = {
    status: 'running',
    goal: 'find a hotel',
    createdAt: new Date(0).toISOString(),
    ...fields,
  }
  expect(taskCheckInLine(task, { now: 180_000, others: 2 })).toBe(line)
})

// The hint about "Apply" is due only while the changes are unapplied and the task belongs to no
// crew. Passing tests alone are no result worth telling, so the stock line stands in. It also
// replaces a summary whose only sentence is too long, while a long second sentence is simply
// dropped.
test.each<[Partial<Parameters<typeof backgroundPeekLine>[0]>, string]>([
  [{ workspaceChanges: true }, 'shop finished. Its changes wait for “Apply”.'],
  [
    { workspaceChanges: true, spokenSummary: 'The search now finds words with a typo. All 12 tests pass.' },
    'The search now finds words with a typo. The changes in shop wait for “Apply”.',
  ],
  [{ workspaceChanges: true, applied: true }, 'shop finished.'],
  [{ workspaceChanges: true, crew: {} }, 'shop finished.'],
  [
    { projectName: '', deliver: NOTES },
    'A background task finished. Its result goes into Notes once you pause.',
  ],
  [{ deliver: NOTES, delivered: true }, 'shop finished.'],
  [{ spokenSummary: 'All 14 tests pass.' }, 'shop finished.'],
  [
    {
      projectName: '',
      summary: '| Day | Fare |\n| --- | --- |\n| 3 | £9 |\n\nYou spent £125.65 on trains in December.',
    },
    'You spent £125.65 on trains in December.',
  ],
  [
    {
      projectName: '',
      summary: `You spent £125.65 on trains. Most went on ${'a very long journey with '.repeat(5)}Ben.`,
    },
    'You spent £125.65 on trains.',
  ],
  [
    { projectName: '', summary: `It found ${'Krankenversicherungsbeitrag '.repeat(5)}.` },
    'A background task finished.',
  ],
  [{ projectName: '' }, 'A background task finished.'],
  [{ deliver: NOTES, status: 'canceled' }, 'shop finished.'],
])('says in the line of a finished task what still has to happen to its result (%j)', (task, line) => {
  expect(backgroundPeekLine({ status: 'completed', projectName: 'shop', ...task })).toBe(line)
})
