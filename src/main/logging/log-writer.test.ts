import { expect, test } from 'vitest'
import { REPEAT_WINDOW_MS } from './log-filters.ts'
import { createLogWriter } from './log-writer.ts'

function setUp() {
  const lines: string[] = []
  const clock = { now: 0 }
  const write = createLogWriter({
    file: { append: (line) => void lines.push(line.replace(/^\S+ /, '').trimEnd()) },
    scrubDiagLine: (text) => (text.includes('[jarn-diag]') ? undefined : text),
    now: () => clock.now,
  })
  return { write, lines, clock }
}

test('secrets are masked, and what the diagnostics refuse is not written', () => {
  const { write, lines } = setUp()
  write('main', 'log', 'signed in with password=hunter2')
  write('main', 'log', '[jarn-diag] {"e":"unknown"}')
  expect(lines).toEqual(['[main] log: signed in with password=[redacted]'])
})

test('what the runtime says of itself comes once or never', () => {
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
