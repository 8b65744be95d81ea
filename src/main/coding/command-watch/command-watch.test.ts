import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { TerminalWatchRecord } from '../../../shared/coding/terminal-watch.ts'
import { isOpenEnded, jobOfCommand } from './command-kind.ts'
import { outputOf } from './command-output.ts'
import { verdictOf } from './verdict.ts'
import { createCommandWatcher } from './watcher.ts'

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
  ['python3', true, 'the command'],
  ['python3 train.py', false, 'the command'],
  ['cat notes.md | less', true, 'the command'],
])('takes "%s" for open-ended: %s, and calls it %s', (command, openEnded, job) => {
  expect([isOpenEnded(command), jobOfCommand(command)]).toEqual([openEnded, job])
})

const VITEST = `
 FAIL  cart.test.js > adds item 4
AssertionError: expected true to be false
 Test Files  1 failed | 20 passed (21)
      Tests  2 failed | 10 passed (12)
   Duration  1.52s (tests 17%)
`

it.each([
  [VITEST, 'failure', 2, 10],
  ['      Tests  12 passed (12)\n', 'success', 0, 12],
  ['Error: expected by a test\nTests:       12 passed, 12 total\n', 'success', 0, 12],
  ['      Tests  12 passed (12)\n     Errors  1 error\n', 'failure', 0, 12],
  ['ℹ tests 12\nℹ suites 0\nℹ pass 10\nℹ fail 2\nℹ cancelled 0\n', 'failure', 2, 10],
  ['FAILED a.py::b\n=== 2 failed, 10 passed in 0.12s ===\n', 'failure', 2, 10],
  ['test result: ok. 9 passed; 0 failed\n\ntest result: FAILED. 1 passed; 2 failed\n', 'failure', 2, 10],
  ['  10 passing (8ms)\n  2 failing\n', 'failure', 2, 10],
  ['12 examples, 2 failures\n', 'failure', 2, 10],
  ['a.ts(1,7): error TS2322: Type\na.ts(2,7): error TS2322: Type\n', 'failure', 2, 0],
  ['Found 3 errors in 2 files.\n', 'failure', 3, 0],
  ['Found 0 errors. Build finished successfully\n', 'success', 0, 0],
  ['npm error code ENOTCACHED\n', 'failure', 0, 0],
  ['added 12 packages, and audited 13 packages in 2s\nfound 0 vulnerabilities\n', 'success', 0, 0],
  ['✓ built in 1.2s\n', 'success', 0, 0],
  ['Resolving deltas: 100% (5/5), done.\n', 'success', 0, 0],
  ['✨  Done in 3.21s.\n', 'success', 0, 0],
  ['> shop@1.0.0 check\n> tsc\n', 'unknown', 0, 0],
])('reads from %j that it was a %s', (output, result, errors, passed) => {
  expect(verdictOf(output)).toEqual({ result, errors, passed })
})

it.each([
  ['ada@mac shop % npm test\n2 failed\nada@mac shop % ls\na.txt\n', { text: '2 failed\n', hasPrompt: true }],
  ['ada@mac shop % npm te\nst\nrunning\n', { text: 'running\n', hasPrompt: false }],
  ['$ npm test\n$ vitest run\n2 failed\n$ ', { text: '$ vitest run\n2 failed\n$ ', hasPrompt: false }],
  ['ada@mac shop % clear\n', null],
])('finds the output of a command in %j', (text, output) => {
  expect(outputOf(text, 'npm test')).toEqual(output)
})

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/** Two terminals that run a command until their state is changed. */
function setUp() {
  const texts: Record<string, string> = { s1: 'ada@mac shop % npm test\n', s2: 'ada@mac blog % npm test\n' }
  const states: Record<string, 'idle' | 'busy' | 'unknown'> = { s1: 'busy', s2: 'busy' }
  const moment = { inMeeting: false }
  const reports: string[] = []
  const deliver = vi.fn()
  let shown: TerminalWatchRecord[] = []
  const watcher = createCommandWatcher({
    terminals: { text: async (tty) => texts[tty]!, state: async (tty) => states[tty]! },
    inMeeting: async () => moment.inMeeting,
    operations: {
      publish({ status, spoken = '' }) {
        reports.push(`${status} ${spoken}`.trim())
        return status === 'running' ? null : ({ id: 'outcome' } as never)
      },
      deliver,
    },
    onChange: (records) => {
      shown = records
    },
  })
  const watch = (tty: string, command = 'npm test') =>
    watcher.watch({ tty, app: 'Terminal', command, project: 'shop', startedAt: Date.now() })
  return {
    ...{ watcher, watch, moment, reports, deliver },
    finish(tty: string, output: string) {
      texts[tty] += output
      states[tty] = 'idle'
    },
    close(tty: string) {
      states[tty] = 'unknown'
    },
    lines: () => shown.map(({ status, line, announce }) => (announce ? line : status)),
  }
}

const FAILED = '2 of 12 tests failed. Want me to look?'

it('reports the end of the watched terminal only, and each line until it is acknowledged', async () => {
  const { watcher, watch, finish, lines, reports, deliver } = setUp()
  watch('s1')
  finish('s2', 'Tests 3 passed\n')
  await vi.advanceTimersByTimeAsync(60_000)
  expect(lines()).toEqual(['running'])
  finish('s1', VITEST)
  await vi.advanceTimersByTimeAsync(10_000)
  expect([lines(), reports]).toEqual([[FAILED], ['running', `failed ${FAILED}`]])
  const [{ id }] = watcher.list() as [TerminalWatchRecord]
  expect([watcher.acknowledge(id), watcher.acknowledge(id), lines()]).toEqual([true, false, ['failed']])
  await vi.advanceTimersByTimeAsync(10 * 60_000)
  expect(deliver).not.toHaveBeenCalled()
})

it('files a line that nobody took in the away list, and holds it during a meeting', async () => {
  const { watch, finish, lines, moment, deliver } = setUp()
  moment.inMeeting = true
  watch('s1')
  finish('s1', VITEST)
  await vi.advanceTimersByTimeAsync(10 * 60_000)
  expect(lines()).toEqual(['failed'])
  moment.inMeeting = false
  await vi.advanceTimersByTimeAsync(60_000)
  expect([lines(), deliver.mock.calls]).toEqual([[FAILED], []])
  await vi.advanceTimersByTimeAsync(10 * 60_000)
  expect(deliver.mock.calls).toEqual([[['outcome'], 'away']])
})

it('ends a watch without a line when its terminal runs something new or is closed', async () => {
  const { watcher, watch, close, lines, reports } = setUp()
  watch('s1')
  watch('s2')
  watch('s1', 'npm run build')
  watch('s2', 'npm run dev')
  await vi.advanceTimersByTimeAsync(10_000)
  expect(lines()).toEqual(['gone', 'running', 'running'])
  close('s2')
  await vi.advanceTimersByTimeAsync(20_000)
  expect(lines()).toEqual(['gone', 'gone', 'running'])
  watcher.clear()
  expect([lines(), reports]).toEqual([
    [],
    ['running', 'running', 'canceled', 'running', 'canceled', 'canceled'],
  ])
})

it('stops after two hours, and says so', async () => {
  const { watch, lines } = setUp()
  watch('s1')
  await vi.advanceTimersByTimeAsync(2 * 60 * 60_000 + 60_000)
  expect(lines()).toEqual(['The test run is still going after 2 hours, so I stopped watching it.'])
})
