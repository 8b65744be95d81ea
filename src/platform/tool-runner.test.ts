/*
 * Runs one set of expectations against two runners: the default one, whose server is a worker
 * thread, and one whose server comes from `startToolProcess`. Each runner is created once and
 * shared by its tests, so later runs meet a server that earlier ones started. Scripts run in the
 * test's own Node binary, so no other tool has to exist.
 */
import { describe, expect, test, vi } from 'vitest'
import { startToolProcess } from './chromium/tool-process.ts'
import { createToolRunner } from './tool-runner.ts'

describe.each([
  ['a worker thread', createToolRunner()],
  ['a small process', createToolRunner(startToolProcess)],
])('from %s', (_name, run) => {
  const runScript = (script: string, options?: Parameters<typeof run>[2]) =>
    run(process.execPath, ['-e', script], options)

  test('gives each of several runs its own result', async () => {
    // Exit code 3 shows that a non-zero exit resolves with its code instead of rejecting.
    const echo = 'process.stdin.pipe(process.stdout); process.exitCode = 3'
    expect(await Promise.all(['one', 'two'].map((input) => runScript(echo, { input })))).toEqual([
      { code: 3, stdout: 'one', stderr: '' },
      { code: 3, stdout: 'two', stderr: '' },
    ])
  })

  test.for([
    ['a missing tool', () => run('/no/such/tool', []), 'ENOENT'],
    ['a run that times out', () => runScript('setInterval(() => {}, 1000)', { timeoutMs: 50 }), 'ETIMEDOUT'],
    ['an aborted run', () => runScript('', { signal: AbortSignal.abort() }), 'ABORT_ERR'],
    ['an argument with a null byte', () => runScript('\0'), 'ERR_INVALID_ARG_VALUE'],
  ] as const)('rejects %s with its code', async ([, start, code]) => {
    // The message is checked too, because a failure crosses to the caller as a plain object and is
    // rebuilt there.
    await expect(start()).rejects.toMatchObject({ code, message: expect.stringMatching(/\w/) })
  })

  test('hands on the environment as it is at the call', async () => {
    vi.stubEnv('JARN_TEST_WORD', 'plum')
    const print = 'process.stdout.write(String(process.env.JARN_TEST_WORD))'
    const outputs = await Promise.all([
      runScript(print),
      runScript(print, { environment: { JARN_TEST_WORD: 'pear' } }),
      runScript(print, { cleanEnvironment: true }),
    ])
    expect(outputs.map(({ stdout }) => stdout)).toEqual(['plum', 'pear', 'undefined'])
  })
})
