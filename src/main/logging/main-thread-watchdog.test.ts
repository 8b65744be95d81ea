import { execFile } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { describe, expect, test } from 'vitest'
import { judgeTick, type TickFacts } from './watchdog-worker.ts'

describe('judgeTick', () => {
  const quiet: TickFacts = {
    now: 1_000_000,
    beatAt: 999_000,
    workerGapMs: 1000,
    baselineAt: 0,
    reportedMs: 0,
    tickMs: 1000,
    stallMs: 5000,
    repeatAtMs: 30_000,
  }
  const silent = (ms: number) => ({ beatAt: quiet.now - ms })

  test.each<[string, Partial<TickFacts>, ReturnType<typeof judgeTick>]>([
    ['a main thread that beats', {}, { kind: 'ok', recoveredFromMs: 0 }],
    ['an hour of sleep', { ...silent(3_600_000), workerGapMs: 3_600_000 }, { kind: 'suspend' }],
    [
      'the first tick after a sleep',
      { ...silent(3_601_000), baselineAt: quiet.now - 1000 },
      { kind: 'ok', recoveredFromMs: 0 },
    ],
    ['a block', silent(5000), { kind: 'stall', stalledMs: 5000, report: true }],
    [
      'a block that began before the last sleep',
      { ...silent(60_000), baselineAt: quiet.now - 6000 },
      { kind: 'stall', stalledMs: 6000, report: true },
    ],
    [
      'the same block',
      { ...silent(6000), reportedMs: 5000 },
      { kind: 'stall', stalledMs: 6000, report: false },
    ],
    [
      'a long block',
      { ...silent(30_000), reportedMs: 5000 },
      { kind: 'stall', stalledMs: 30_000, report: true },
    ],
    [
      'a very long block',
      { ...silent(90_000), reportedMs: 30_000 },
      { kind: 'stall', stalledMs: 90_000, report: false },
    ],
    [
      'a reported block during which the machine slept',
      { ...silent(90_000), reportedMs: 5000, baselineAt: quiet.now - 1000 },
      { kind: 'stall', stalledMs: 1000, report: false },
    ],
    ['the end of a block', { reportedMs: 5000 }, { kind: 'ok', recoveredFromMs: 5000 }],
  ])('%s', (_, facts, verdict) => {
    expect(judgeTick({ ...quiet, ...facts })).toEqual(verdict)
  })
})

/** Returns the log of a process whose main thread runs `block` and then waits until the log reports its recovery. */
async function logOf(block: string): Promise<string[]> {
  const folder = mkdtempSync(join(tmpdir(), 'jarn-watchdog-'))
  const logPath = join(folder, 'a.log')
  const module = JSON.stringify(new URL('./main-thread-watchdog.ts', import.meta.url).href)
  const script = `
    const { existsSync, readFileSync } = await import('node:fs')
    const { startMainThreadWatchdog, noteMainActivity } = await import(${module})
    const logPath = ${JSON.stringify(logPath)}
    const options = { logPath, tickMs: 250, stallMs: 1000, repeatAtMs: 60_000 }
    if (startMainThreadWatchdog({ logPath: undefined })) throw new Error('started without a log')
    if (!startMainThreadWatchdog(options) || !startMainThreadWatchdog(options)) throw new Error('not started')
    const deadline = Date.now() + 120_000
    const logged = (text) => Date.now() > deadline || (existsSync(logPath) && readFileSync(logPath, 'utf8').includes(text))
    ${block}
    while (!logged('answered again')) await new Promise((done) => setTimeout(done, 50))`
  try {
    await promisify(execFile)(process.execPath, ['--input-type=module', '-e', script])
    return readFileSync(logPath, 'utf8')
      .trimEnd()
      .split('\n')
      .map((line) => line.replace(/^\S+ /, '').replace(/\b\d+s\b/g, 'Ns'))
  } finally {
    rmSync(folder, { recursive: true })
  }
}

describe.concurrent('a blocked main thread', () => {
  test('is reported with its last log line and the stack of its loop', async () => {
    const lines = await logOf(`
      noteMainActivity('[main] one\\n\\tthing  more')
      function spin() { while (!logged('main thread stack')); }
      spin()`)
    expect(lines).toEqual([
      '[main-watchdog] error: main thread BLOCKED for Ns (the worker ran on time, so not a sleep). Last thing main logged: [main] one thing more',
      expect.stringMatching(/^\[main-watchdog\] error: main thread stack .*\bspin \[eval1\]:\d+:\d+ <- /),
      '[main-watchdog] warn: main thread answered again after a block of at least Ns',
    ])
  })

  test('in a native call is reported without a stack, and continues afterwards', async () => {
    const lines = await logOf(`
      const { execFileSync } = await import('node:child_process')
      const look = 'for i in $(seq 1200); do grep -qs "gave no stack" "$0" && exit; sleep 0.1; done'
      execFileSync('/bin/sh', ['-c', look, logPath])`)
    expect(lines).toEqual([
      '[main-watchdog] error: main thread BLOCKED for Ns (the worker ran on time, so not a sleep). Last thing main logged: (nothing logged yet)',
      '[main-watchdog] error: main thread gave no stack within Ns of a block of Ns, so it is inside a native call (a synchronous system or library call), not a loop',
      '[main-watchdog] warn: main thread answered again after a block of at least Ns',
    ])
  })
})
