/*
 * Runs real child processes, Node or the shell, to check their environment, working folder and
 * time limits. The timing tests depend on how their durations compare with `timeoutMs`.
 */
import { existsSync, realpathSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { tempFolder } from '../../tests/temp-folder.testing.ts'
import { runTool } from './run-tool.ts'

const runScript = (script: string, options: Parameters<typeof runTool>[2]) =>
  runTool(process.execPath, ['-e', script], options)

test("runs in the given folder, and a clean environment has none of the process's variables", async () => {
  // The child reports its folder with links resolved, so the expected path must be resolved too.
  const cwd = realpathSync(tmpdir())
  const script = 'console.log(JSON.stringify([process.cwd(), process.env.ONLY, process.env.VITEST]))'
  const { stdout } = await runScript(script, { cwd, cleanEnvironment: true, environment: { ONLY: 'this' } })
  // JSON writes an undefined array element as null, so null means VITEST was absent.
  expect(JSON.parse(stdout)).toEqual([cwd, 'this', null])
})

test('keeps the output of a run that timed out', async () => {
  const run = runTool('/bin/sh', ['-c', 'echo so far; exec sleep 60'], { timeoutMs: 3000 })
  await expect(run).rejects.toMatchObject({ code: 'ETIMEDOUT', stdout: 'so far\n' })
})

test('lets a run go on for as long as it prints, where only its silence is limited', async () => {
  // The sleeps add up to 2.8 s, over the 2.5 s limit, but each silence lasts about 0.7 s.
  const script = 'for i in 1 2 3 4; do echo $i; sleep 0.7; done'
  const run = runTool('/bin/sh', ['-c', script], { timeoutMs: 2500, isSilenceLimited: true })
  expect(await run).toMatchObject({ code: 0, stdout: '1\n2\n3\n4\n' })
})

test('gives a run its time again after the process has stood still', async () => {
  const ended = join(tempFolder(), 'ended')
  const run = runTool('/bin/sh', ['-c', 'echo text; touch "$0"', ended], { timeoutMs: 1000 })
  const due = performance.now() + 1500
  // Blocks the event loop until the tool is done and the 1000 ms timer is about 500 ms late. That
  // exceeds the 200 ms allowance, so the timer starts again instead of killing.
  while (!existsSync(ended) || performance.now() < due)
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 50)
  expect(await run).toMatchObject({ code: 0, stdout: 'text\n' })
})
