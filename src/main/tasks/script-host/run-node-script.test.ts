/*
 * Runs small CommonJS modules through `runNodeScript` with real host processes, and checks their
 * output, forks, failures and forced ends. Each test writes its modules to a fresh folder, where
 * `main.cjs` is the entry. The launcher records each process it starts, so a test can also check
 * that none is left running.
 */
import type { ChildProcess } from 'node:child_process'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { soon } from '../../../../tests/soon.testing.ts'
import { forkScript } from '../../../platform/chromium/fork-script.ts'
import { type LaunchHost, runNodeScript } from './run-node-script.ts'

/** Starts the real host script in a process of plain Node.js. */
function setUp(files: Record<string, string>) {
  const folder = mkdtempSync(join(tmpdir(), 'jarn-scripts-'))
  for (const [name, text] of Object.entries(files)) writeFileSync(join(folder, name), text)
  // Forked modules get their host from the same launcher, so this holds them as well as the main
  // one.
  const started: ChildProcess[] = []
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const launch: LaunchHost = (env) => {
    const child = forkScript(
      join(import.meta.dirname, 'host/node-script-host.ts'),
      join(import.meta.dirname, '../../../platform/chromium/utility-port.ts'),
      env,
    )
    started.push(child as unknown as ChildProcess)
    return child
  }
  // The environment is given whole, and `COLOR` is there for a module to print. The limit of
  // 100,000 characters is what the output case below exceeds.
  const run = (args: string[] = [], options: { timeoutMs?: number; signal?: AbortSignal } = {}) =>
    runNodeScript(join(folder, 'main.cjs'), args, {
      launch,
      env: { PATH: process.env.PATH, COLOR: 'red' },
      maxChars: 100_000,
      ...options,
    })
  return { run, started }
}

test('runs a module with its arguments and environment until it has nothing left to do', async () => {
  // The 600 ms outlast two idle polls of 250 ms, so a host that overlooked the pending timer would
  // exit before the line is printed.
  const { run } = setUp({
    'main.cjs': `setTimeout(() => console.log(process.argv.slice(2).join(), process.env.COLOR, typeof process.send), 600)`,
  })
  expect(await run(['install', 'chromium'])).toEqual({
    stdout: 'install,chromium red undefined\n',
    stderr: '',
  })
})

test('runs what the module forks in a further host, and passes their messages on', async () => {
  // The parent sends before the child can have loaded, so the message has to wait for its
  // listener. The child adds the length of `x` to 20, which gives 21, and exits with 3 from the
  // callback of `send`. `connected` is already false when `exit` is emitted, and `close` follows.
  const { run } = setUp({
    'main.cjs': `
      const child = require('node:child_process').fork(__dirname + '/child.cjs', ['x'])
      child.send({ value: 20 })
      child.on('message', ({ value }) => console.log('got', value))
      child.on('exit', (code) => console.log('exit', code, child.connected))
      child.on('close', (code) => console.log('close', code))`,
    'child.cjs': `
      process.on('message', ({ value }) => {
        if (value) process.send({ value: value + process.argv[2].length }, () => process.exit(3))
      })`,
  })
  expect((await run()).stdout).toBe('got 21\nexit 3 false\nclose 3\n')
})

// The first module sets only `exitCode`, which the host's own exit without an argument keeps. The
// second fails while loading, which the host turns into code 1, and its earlier output still
// arrives. The third writes 200,000 characters and then stays alive through its interval, so it
// ends only if it is killed.
test.each([
  ['an exit code', `console.error('no disk'); process.exitCode = 2`, { code: 2, stderr: 'no disk\n' }],
  ['a module that cannot load', `console.log('a'); throw new Error('broken')`, { code: 1, stdout: 'a\n' }],
  [
    'too much output',
    `process.stderr.write('x'.repeat(200000)); setInterval(() => {}, 1000)`,
    { code: 'ERR_CHILD_PROCESS_STDIO_MAXBUFFER', message: 'stderr maxBuffer length exceeded' },
  ],
])('rejects after %s', async (_case, text, expected) => {
  const { run, started } = setUp({ 'main.cjs': text })
  await expect(run(['now'])).rejects.toMatchObject(expected)
  // At the moment of the rejection, each host must have exited or been sent a kill.
  expect(started.every(({ killed, exitCode }) => killed || exitCode !== null)).toBe(true)
})

test('kills every host at an abort and after the time limit, and starts none after an abort', async () => {
  const { run, started } = setUp({
    'main.cjs': `require('node:child_process').fork(__filename.replace('main', 'child')); console.log('up')`,
    'child.cjs': 'setInterval(() => {}, 1000)',
  })
  const abort = new AbortController()
  const running = run([], { signal: abort.signal })
  // Aborting before the fork has its own host would test the main one alone.
  await soon(() => started.length).toBe(2)
  abort.abort()
  await expect(running).rejects.toMatchObject({ name: 'AbortError', code: 'ABORT_ERR' })
  expect(started.map(({ killed }) => killed)).toEqual([true, true])
  await expect(run([], { signal: abort.signal })).rejects.toThrow('The operation was aborted')
  // Still the two from the first run: a signal that is already aborted rejects without a launch.
  expect(started).toHaveLength(2)
  // No host can start and finish within 1 ms, so the time limit decides this run.
  await expect(run([], { timeoutMs: 1 })).rejects.toMatchObject({ code: 'ETIMEDOUT', killed: true })
})
