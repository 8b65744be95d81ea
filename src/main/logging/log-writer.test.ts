import { expect, onTestFinished, test, vi } from 'vitest'
import { DIAG_TAG } from '../../shared/diag/diag.ts'
import { scrubDiagLine } from '../telemetry/diag/events.ts'
import { REPEAT_WINDOW_MS } from './log-filters.ts'
import { createLogWriter } from './log-writer.ts'

function setUp() {
  const lines: string[] = []
  const clock = { now: 0 }
  const write = createLogWriter({
    file: { append: (line) => void lines.push(line.replace(/^\S+ /, '').trimEnd()) },
    scrubDiagLine,
    now: () => clock.now,
  })
  return { write, lines, clock }
}

test('masks secrets, and drops lines that the diagnostics reject', () => {
  const { write, lines } = setUp()
  write('main', 'log', 'signed in with password=hunter2')
  write('main', 'log', '[jarn-diag] {"e":"unknown"}')
  expect(lines).toEqual(['[main] log: signed in with password=[redacted]'])
})

test('shortens a message with a whole picture in it', () => {
  const { write, lines } = setUp()
  write('renderer:island', 'error', `could not load data:image/png;base64,${'aB3+'.repeat(2 ** 20)}`)
  expect(lines).toEqual(['[renderer:island] error: could not load [4194327 more characters]'])
})

test.each([
  ['what is my password:', 'what is my password:'],
  ['keep -----BEGIN PRIVATE KEY-----\nMIIEow', 'keep [private-key-redacted]'],
  ['use password=hunter2', 'use password=[redacted]'],
])('writes an event about %j whole, without revealing a secret', (said, masked) => {
  vi.stubEnv('JARN_DIAG_TEXT', '1')
  onTestFinished(() => void vi.unstubAllEnvs())
  const { write, lines } = setUp()
  for (const _t of [said, masked]) {
    const event = { e: 'ask.start', _t, id: 'ask-1', source: 'token=abc', password: 'hunter2' }
    write('renderer:character', 'log', `secret=a ${DIAG_TAG} ${JSON.stringify(event)} secret=b`)
  }
  const [event, ofMasked] = lines.map((line) =>
    JSON.parse(line.replace(`[renderer:character] log: ${DIAG_TAG}`, '')),
  )
  expect(event).toEqual({
    e: 'ask.start',
    t: expect.any(String),
    id: 'ask-1',
    ask: ofMasked?.ask,
    text: masked,
  })
})

test('writes the runtime’s own warnings at most once', () => {
  const { write, lines } = setUp()
  for (const code of ['DEP0111', 'DEP0111', 'DEP0040', 'DEP0112']) {
    write('main', 'error', `(node:1) [${code}] DeprecationWarning: old`)
  }
  write('main', 'error', '(node:1) UnhandledPromiseRejectionWarning: Error: x')
  expect(lines).toEqual([
    '[main] info: (node:1) [DEP0111] DeprecationWarning: old',
    '[main] info: (node:1) [DEP0112] DeprecationWarning: old',
  ])
})

test('a periodic line is written once and then counted, for each source and level', () => {
  const { write, lines, clock } = setUp()
  const poll = '[jarn-windows] list → 3 window(s)'
  for (let i = 0; i < 50; i++) write('main', 'log', poll)
  write('main', 'warn', poll)
  write('renderer:island', 'log', poll)
  write('main', 'log', 'a click')
  write('main', 'log', 'a click')
  clock.now = REPEAT_WINDOW_MS
  write('renderer:overlay', 'error', 'next')
  write('main', 'log', poll)
  expect(lines).toEqual([
    `[main] log: ${poll}`,
    `[main] warn: ${poll}`,
    `[renderer:island] log: ${poll}`,
    '[main] log: a click',
    '[main] log: a click',
    `[main] log: [jarn-logger] "${poll}" repeated 49 more time(s) in 10 min`,
    '[renderer:overlay] error: next',
    `[main] log: ${poll}`,
  ])
})
