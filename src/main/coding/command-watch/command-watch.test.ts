/*
 * Checks the command watch from its text functions up to the whole watcher. Tables of commands and
 * terminal output pin how a command is classed, which output belongs to it and what verdict that
 * output gets. The later tests mostly run the watcher on two faked terminals: they change a
 * terminal's text, state or shell, advance a fake clock and compare the records and reports. The
 * order of these steps matters, since the watcher sees a change only when the clock moves on.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { TerminalWatchRecord } from '../../../shared/coding/terminal-watch.ts'
import { isOpenEnded, jobOfCommand } from './command-kind.ts'
import { outputOf } from './command-output.ts'
import { firstShellOf } from './first-shell.ts'
import { verdictOf } from './verdict.ts'
import { createCommandWatcher } from './watcher.ts'

// The first matching job wins, so "npx prisma migrate deploy" is a deploy and not a migration.
// Being open-ended is judged separately: "npm install && npm start" is named after the install but
// stays open because of the server. "--watchAll=false" doesn't count as watching, since the
// pattern wants white space or the end after the flag.
it.each([
  ['npm test', false, 'the tests'],
  ['cd shop && npm run build', false, 'the build'],
  ['CI=1 npx vitest run --reporter=dot', false, 'the tests'],
  ['npm ci', false, 'the install'],
  ['npx prisma migrate deploy', false, 'the deploy'],
  ['cp a.txt b.txt', false, 'the command'],
  ['npm run dev', true, 'the command'],
  ['npx vite --port 3000', true, 'the command'],
  ['npx vite build', false, 'the build'],
  ['tsc -w', true, 'the build'],
  ['npm install && npm start', true, 'the install'],
  ['npm install vite', false, 'the install'],
  ['pip install uvicorn', false, 'the install'],
  ['PORT=3000 uvicorn main:app --reload', true, 'the command'],
  ['npm test -w packages/cart', false, 'the tests'],
  ['jest --watchAll=false', false, 'the tests'],
  ['CI=1 npm run build', false, 'the build'],
  ['git add .', false, 'the command'],
  ['python3', true, 'the command'],
  ['python3 train.py', false, 'the command'],
  ['cat notes.md | less', true, 'the command'],
])('takes "%s" for open-ended: %s, and calls it %s', (command, openEnded, job) => {
  expect([isOpenEnded(command), jobOfCommand(command)]).toEqual([openEnded, job])
})

/**
 * Holds several numbers that are not test counts: the item in the test's name, the files and the
 * percentage. Only the "Tests" line gives the expected 2 failed and 10 passed.
 */
const VITEST = `
 FAIL  cart.test.js > adds item 4
AssertionError: expected true to be false
 Test Files  1 failed | 20 passed (21)
      Tests  2 failed | 10 passed (12)
   Duration  1.52s (tests 17%)
`

/**
 * States the total and the failures but not the passed tests, so 12 with 2 failures has to give 10
 * passed.
 */
const XCTEST = (result: string, failures: number) =>
  `Test Suite 'All tests' ${result} at 2026-01-05 10:00:00.123.\n\t Executed 12 tests, with ${failures} failures (0 unexpected) in 0.012 (0.014) seconds\n`
/**
 * Ends a build, but also stands before the output of "cargo run". The tables below expect success
 * when it is the last line and an unknown result when a started program follows.
 */
const CARGO = '    Finished `dev` profile [unoptimized + debuginfo] target(s) in 0.52s\n'

// Most rows describe the same run, 2 failed and 10 passed, in the words of different test runners.
// The two "test result" lines must be added up: 9 + 1 passed and 0 + 2 failed. The last three rows
// fail although no single test is counted as failed.
it.each([
  [VITEST, 2, 10],
  ['ℹ tests 12\nℹ suites 0\nℹ pass 10\nℹ fail 2\nℹ cancelled 0\n', 2, 10],
  ['FAILED a.py::b\n=== 2 failed, 10 passed in 0.12s ===\n', 2, 10],
  ['=== 10 passed, 2 errors in 0.12s ===\n', 2, 10],
  ['FAILED a.py::b - assert 1 == 2\n2 failed, 10 passed in 0.12s\n', 2, 10],
  ['test result: ok. 9 passed; 0 failed\n\ntest result: FAILED. 1 passed; 2 failed\n', 2, 10],
  ['  10 passing (8ms)\n  2 failing\n', 2, 10],
  ['12 examples, 2 failures\n', 2, 10],
  ['12 runs, 24 assertions, 1 failures, 1 errors, 0 skips\n', 2, 10],
  [XCTEST('failed', 2), 2, 10],
  ['Test Suites: 1 failed, 20 passed, 21 total\nTests:       100 passed, 100 total\n', 0, 100],
  ['      Tests  12 passed (12)\n     Errors  1 error\n', 0, 12],
  [`${XCTEST('passed', 0)}✘ Test adds() failed after 0.001 seconds with 1 issue.\n`, 0, 12],
])('counts the failed and the passed tests in %j', (output, failed, passed) => {
  // Leaves the number of errors open, since toMatchObject ignores fields that it isn't given.
  expect(verdictOf(output)).toMatchObject({ result: 'failure', failed, passed })
})

// Errors are counted where the output lists or states them, and warnings are left out: 3 problems
// with 1 warning make 2 errors. Rows with 0 fail by a message that gives no number.
it.each([
  ['a.ts(1,7): error TS2322: Type\na.ts(2,7): error TS2322: Type\n', 2],
  ['Found 3 errors in 2 files.\n', 3],
  ['✖ 3 problems (2 errors, 1 warning)\n', 2],
  ['      Tests  12 passed (12)\n\n> tsc\na.ts(1,7): error TS2322: Type\n', 1],
  ['npm error code ENOTCACHED\n', 0],
  [`${CARGO}     Running \`target/debug/shop\`\nthread 'main' panicked at src/main.rs:2:5:\n`, 0],
  ['[INFO] BUILD FAILURE\n[INFO] Finished at: 2026-01-05T10:00:00Z\n', 0],
  ['✓ 120 modules transformed.\nzsh: killed     npm run build\n', 0],
  ['** ARCHIVE FAILED **\n', 0],
  ['# example.com/shop\n./main.go:5:2: undefined: x\n', 0],
])('reads from %j that the command failed, with %i errors', (output, errors) => {
  // The passed tests may be any number, because one row has 12 of them before its type error.
  expect(verdictOf(output)).toEqual({ result: 'failure', failed: 0, passed: expect.any(Number), errors })
})

// Many of these lines contain words such as "error" or "404" and still belong to a success. The
// result is unknown when the output doesn't show how the command ended.
it.each([
  ['      Tests  12 passed (12)\n', 'success'],
  ['Error: expected by a test\nTests:       12 passed, 12 total\n', 'success'],
  [XCTEST('passed', 0), 'success'],
  ['Found 0 errors. Build finished successfully\n', 'success'],
  ['added 12 packages, and audited 13 packages in 2s\nfound 0 vulnerabilities\n', 'success'],
  ["ERROR: pip's dependency resolver does not currently\nSuccessfully installed a-1.0\n", 'success'],
  ['  1:7  warning  unused\n\n✖ 1 problem (0 errors, 1 warning)\n', 'success'],
  ['dist/404.html  404 error page\n✓ built in 1.2s\n', 'success'],
  [CARGO, 'success'],
  ['Resolving deltas: 100% (5/5), done.\n', 'success'],
  ['✨  Done in 3.21s.\n', 'success'],
  ['> shop@1.0.0 check\n> tsc\n', 'unknown'],
  [`${CARGO}     Running \`target/debug/shop\`\n`, 'unknown'],
])('finds no failure in %j', (output, result) => {
  expect(verdictOf(output)).toMatchObject({ result, failed: 0, errors: 0 })
})

// The second row breaks the typed command across two lines, as a narrow terminal does. In the
// fourth the folder changes from "~" to "shop", and the prompt is still recognised by its user and
// its ending, while "100% done" is not taken for one. A bare "$" is too short to mark the end, so
// that row keeps its last line.
it.each([
  ['ada@mac shop % npm test\n2 failed\nada@mac shop % ls\na.txt\n', { text: '2 failed\n', hasPrompt: true }],
  ['ada@mac shop % npm te\nst\nrunning\n', { text: 'running\n', hasPrompt: false }],
  ['$ npm test\n$ vitest run\n2 failed\n$ ', { text: '$ vitest run\n2 failed\n$ ', hasPrompt: false }],
  ['ada@mac ~ % npm test\n100% done\nada@mac shop % ', { text: '100% done\n', hasPrompt: true }],
  ['ada@mac:~$ npm test\nok\nada@mac:~/shop$ ls\n', { text: 'ok\n', hasPrompt: true }],
  ['ada@mac ~ % npm test\nnpm test: 2 failed\n', { text: 'npm test: 2 failed\n', hasPrompt: false }],
  ['ada@mac shop % clear\n', null],
])('finds the output of a command in %j', (text, output) => {
  expect(outputOf(text, 'npm test')).toEqual(output)
})

// With fake timers, Date.now moves only as far as a test advances it, so two hours pass at once.
beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/** Two terminals that run a command until their state is changed. */
function setUp() {
  // Both terminals show the same command, so only the tty can tell their results apart.
  const texts: Record<string, string> = { s1: 'ada@mac shop % npm test\n', s2: 'ada@mac blog % npm test\n' }
  const states: Record<string, 'idle' | 'busy' | 'unknown'> = { s1: 'busy', s2: 'busy' }
  // Read anew at each call, so a test can change the meeting or the shell in the middle of a
  // watch.
  const moment = { inMeeting: false, shell: 81 }
  const reports: string[] = []
  const deliver = vi.fn()
  let shown: TerminalWatchRecord[] = []
  const watcher = createCommandWatcher({
    terminals: {
      text: async (tty) => texts[tty]!,
      state: async (tty) => states[tty]!,
      shell: async () => moment.shell,
    },
    inMeeting: async () => moment.inMeeting,
    operations: {
      publish({ status, spoken = '' }) {
        reports.push(`${status} ${spoken}`.trim())
        // The end of a command yields an outcome, whose id the tests then look for in the calls of
        // "deliver".
        return status === 'running' ? null : ({ id: 'outcome' } as never)
      },
      deliver,
    },
    onChange: (records) => {
      shown = records
    },
  })
  const watch = (tty: string, command = 'npm test', app = 'Terminal') =>
    watcher.watch({ tty, app, command, project: 'shop', startedAt: Date.now() })
  return {
    watcher,
    watch,
    moment,
    reports,
    deliver,
    // Adds the output and turns the terminal idle in one step, so no read can see an idle terminal
    // without its output.
    finish(tty: string, output: string) {
      texts[tty] += output
      states[tty] = 'idle'
    },
    close(tty: string) {
      states[tty] = 'unknown'
    },
    // Shows the sentence while a record is to be announced and its bare status otherwise, so one
    // value tells both.
    lines: () => shown.map(({ status, line, announce }) => (announce ? line : status)),
  }
}

/**
 * The total is the sum of the counts in the output above: 2 failed + 10 passed = 12.
 */
const FAILED = '2 of 12 tests failed. Want me to look?'

it('reports the end of the watched terminal only, and each line until it is acknowledged', async () => {
  const { watcher, watch, finish, lines, reports, deliver } = setUp()
  watch('s1')
  // Nobody watches this terminal, so its end must not touch the record of the other one.
  finish('s2', 'Tests 3 passed\n')
  await vi.advanceTimersByTimeAsync(60_000)
  expect(lines()).toEqual(['running'])
  finish('s1', VITEST)
  await vi.advanceTimersByTimeAsync(10_000)
  expect([lines(), reports]).toEqual([[FAILED], ['running', `failed ${FAILED}`]])
  const [{ id }] = watcher.list() as [TerminalWatchRecord]
  // Only the first acknowledgement succeeds. The record stays in the list but no longer announces
  // its line.
  expect([watcher.acknowledge(id), watcher.acknowledge(id), lines()]).toEqual([true, false, ['failed']])
  await vi.advanceTimersByTimeAsync(10 * 60_000)
  expect(deliver).not.toHaveBeenCalled()
})

it('files a line that nobody took in the away list, and holds it during a meeting', async () => {
  const { watch, finish, lines, moment, deliver } = setUp()
  moment.inMeeting = true
  watch('s1')
  finish('s1', VITEST)
  // The command has long ended, but during the meeting the record shows only its status.
  await vi.advanceTimersByTimeAsync(10 * 60_000)
  expect(lines()).toEqual(['failed'])
  moment.inMeeting = false
  await vi.advanceTimersByTimeAsync(60_000)
  expect([lines(), deliver.mock.calls]).toEqual([[FAILED], []])
  // The line was announced and not acknowledged, so it now goes to the away list, once.
  await vi.advanceTimersByTimeAsync(10 * 60_000)
  expect(deliver.mock.calls).toEqual([[['outcome'], 'away']])
})

it('ends a watch without a line when its terminal runs something new or is closed', async () => {
  const { watcher, watch, close, lines, reports } = setUp()
  watch('s1')
  watch('s2')
  watch('s1', 'npm run build')
  // A dev server is open-ended and gets no record, so the test watch on this terminal goes on
  // until the terminal closes.
  watch('s2', 'npm run dev')
  await vi.advanceTimersByTimeAsync(10_000)
  expect(lines()).toEqual(['gone', 'running', 'running'])
  close('s2')
  await vi.advanceTimersByTimeAsync(20_000)
  expect(lines()).toEqual(['gone', 'gone', 'running'])
  watcher.clear()
  // The three cancellations come from the new command in s1, the closed s2 and the call of
  // "clear", in this order.
  expect([lines(), reports]).toEqual([
    [],
    ['running', 'running', 'canceled', 'running', 'canceled', 'canceled'],
  ])
})

// Only the test job gives a share of the tests; a build that runs them names the failed ones. An
// interrupted build ends without a sentence.
it.each([
  ['npm test', 'a.ts(1,7): error TS2322: Type\n', 'The tests failed with 1 error. Want me to look?'],
  ['npm run build', VITEST, 'The build failed with 2 failed tests. Want me to look?'],
  ['npm run build', '✓ 120 modules transformed.\n^C\n', 'gone'],
])('says of "%s", which printed %j: %s', async (command, output, line) => {
  const { watch, finish, lines } = setUp()
  watch('s1', command)
  // The faked terminal starts with "npm test", so another command needs its own prompt line for
  // its output to be found.
  finish('s1', `ada@mac shop % ${command}\n${output}`)
  await vi.advanceTimersByTimeAsync(10_000)
  expect(lines()).toEqual([line])
})

// The shell of the running command comes first in the rows and has a lower id than the tab's own
// shell, so neither order nor id can decide. Its parents lead through npm to "-zsh", which has no
// shell above it.
it('finds the first shell of a tab while a command runs whose shell has a lower process id', () => {
  const rows = [
    { pid: 310, ppid: 309, tty: 'ttys001', comm: 'sh' },
    { pid: 309, ppid: 98_412, tty: 'ttys001', comm: 'npm test' },
    { pid: 98_412, ppid: 98_411, tty: 'ttys001', comm: '-zsh' },
    { pid: 98_411, ppid: 402, tty: 'ttys001', comm: 'login' },
  ]
  expect(firstShellOf(rows)).toBe(98_412)
})

it('ends a watch when a new tab has the tty', async () => {
  const { watch, finish, lines, moment } = setUp()
  watch('s1')
  // Lets the watcher run with shell 81 before the same tty gets another one.
  await vi.advanceTimersByTimeAsync(10_000)
  moment.shell = 97
  finish('s1', VITEST)
  await vi.advanceTimersByTimeAsync(10_000)
  expect(lines()).toEqual(['gone'])
})

it('judges the visible lines of iTerm2 when the command has scrolled off', async () => {
  const { watch, finish, lines } = setUp()
  // The terminal's text never shows this command, so its output can't be located and the visible
  // text has to do.
  watch('s1', 'npm run check', 'iTerm2')
  finish('s1', VITEST)
  await vi.advanceTimersByTimeAsync(10_000)
  expect(lines()).toEqual([expect.stringContaining('2 failed tests')])
})

it('stops after two hours, and says so', async () => {
  const { watch, lines } = setUp()
  watch('s1')
  // The terminal stays busy all the time; the extra minute leaves room for the check after the
  // limit.
  await vi.advanceTimersByTimeAsync(2 * 60 * 60_000 + 60_000)
  expect(lines()).toEqual(['The test run is still going after 2 hours, so I stopped watching it.'])
})
