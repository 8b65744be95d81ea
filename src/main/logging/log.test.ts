import { execFile } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { describeProcessAge } from './log.ts'

let folder: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'jarn-log-'))
})
afterEach(() => rmSync(folder, { recursive: true }))

/** Runs a script in a separate process with logging started. Returns the lines without their timestamps. */
async function logOf(script: string, { unheard = false } = {}): Promise<string[]> {
  const module = JSON.stringify(new URL('./log.ts', import.meta.url).href)
  const start = `
    const { initFileLogging, attachRendererLogging } = await import(${module})
    initFileLogging({
      folder: ${JSON.stringify(folder)}, version: '1.2.3', scrubDiagLine: (text) => text,
      logAppLaunch: () => console.log('launched'), pruneDiagBundles() {},
    })`
  const run = promisify(execFile)(process.execPath, ['--input-type=module', '-e', `${start}\n${script}`])
  if (unheard) for (const stream of [run.child.stdout, run.child.stderr]) stream?.destroy()
  await run
  return readFileSync(join(folder, 'jarn-desktop.log'), 'utf8')
    .trimEnd()
    .split('\n')
    .map((line) => line.replace(/^\S+ /, ''))
}

test('logs the console output of the main process and the pages up to the last line', async () => {
  const lines = await logOf(`
    let hear
    attachRendererLogging({ page: { on: (_, listener) => { hear = listener } } }, 'overlay')
    hear({ level: 'warning', message: 'slow', line: 7, source: 'overlay.js' })
    console.warn('two', { parts: [1, 2] }, 3)
    process.on('exit', () => console.log('bye'))
    for (let i = 0; i < 3000; i++) console.log('line', i)
    process.exit(0)`)
  expect(lines.slice(0, 4)).toEqual([
    '[main] info: === jarn-desktop started (v1.2.3) ===',
    '[main] log: launched',
    '[renderer:overlay] warning: slow (overlay.js:7)',
    '[main] warn: two { parts: [ 1, 2 ] } 3',
  ])
  expect(lines.slice(4)).toEqual([
    ...Array.from({ length: 3000 }, (_, i) => `[main] log: line ${i}`),
    '[main] log: bye',
  ])
})

test('logs uncaught errors and keeps running', async () => {
  const lines = await logOf(`
    const refuse = () => Promise.reject(Object.assign(new Error('refused'), { code: 'ECONNRESET' }))
    refuse(); refuse()
    setTimeout(() => { throw new Error('broken') })
    setTimeout(() => console.log('still here'), 20)`)
  expect(lines.slice(2)).toEqual([
    expect.stringMatching(/^\[main\] warn: unhandledRejection class=network: Error: refused \| at refuse /),
    expect.stringMatching(/^\[main\] error: uncaughtException: Error: broken \| at /),
    '[main] log: still here',
  ])
})

test('leaves the arguments and the output of a failed tool out of the log', async () => {
  const lines = await logOf(`
    const cause = Object.assign(new Error('no answer'), { code: 'ETIMEDOUT', stdout: 'Dear Ada' })
    const failure = Object.assign(new Error('', { cause }), { message: 'the tool failed', spawnargs: ['Dear Bob'] })
    failure.cause.cause = failure
    console.warn('not read:', failure)`)
  const line = lines.at(-1)
  expect(line).toMatch(
    /^\[main\] warn: not read: Error: the tool failed .* cause: Error: no answer .*\(ETIMEDOUT\)/,
  )
  expect(line).not.toContain('Dear')
})

test('tolerates a closed console', async () => {
  const lines = await logOf(
    `for (let i = 0; i < 5; i++) {
      console.log('out')
      console.error('err')
      await new Promise((done) => setTimeout(done, 5))
    }
    process.exit(0)`,
    { unheard: true },
  )
  expect(lines.slice(2)).toEqual(Array(5).fill(['[main] log: out', '[main] error: err']).flat())
})

test('formats the process’s age in hours and minutes', () => {
  vi.spyOn(process, 'uptime').mockReturnValue(3 * 3600 + 7 * 60 + 12.9)
  vi.spyOn(Date, 'now').mockReturnValue(Date.parse('2025-01-31T12:07:12.500Z'))
  expect(describeProcessAge()).toBe(`pid ${process.pid}, started 2025-01-31T09:00:00.500Z (up 3h07m)`)
  vi.restoreAllMocks()
})
