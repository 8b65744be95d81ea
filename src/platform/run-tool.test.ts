import { realpathSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { expect, test } from 'vitest'
import { runTool } from './run-tool.ts'

const runScript = (script: string, options: Parameters<typeof runTool>[2]) =>
  runTool(process.execPath, ['-e', script], options)

test("runs in the given folder, and a clean environment has none of the process's variables", async () => {
  const cwd = realpathSync(tmpdir())
  const script = 'console.log(JSON.stringify([process.cwd(), process.env.ONLY, process.env.VITEST]))'
  const { stdout } = await runScript(script, { cwd, cleanEnvironment: true, environment: { ONLY: 'this' } })
  expect(JSON.parse(stdout)).toEqual([cwd, 'this', null])
})

test('keeps the output of a run that timed out', async () => {
  const run = runTool('/bin/sh', ['-c', 'echo so far; exec sleep 60'], { timeoutMs: 3000 })
  await expect(run).rejects.toMatchObject({ code: 'ETIMEDOUT', stdout: 'so far\n' })
})
