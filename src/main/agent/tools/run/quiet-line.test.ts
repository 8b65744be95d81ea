/*
 * Runs real shells through runQuietLine to check output, exit codes, time limits and stopping. The
 * start helper gives each run a fresh folder and a stop handle, and returns the pending result so
 * that a test can act while the line runs. Only the last test replaces spawn, to see which shell
 * is chosen.
 */
import { spawn } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it, vi } from 'vitest'
import { soon } from '../../../../../tests/soon.testing.ts'
import { tempFolder } from '../../../../../tests/temp-folder.testing.ts'
import type { OperatingSystem } from '../../../../platform/operating-system.ts'
import { OUT_CAP, runQuietLine } from './quiet-line.ts'

/**
 * HOME is the temporary folder, so the login shell does not read the personal startup files of
 * whoever runs the tests.
 */
function start(line: string, { SHELL = '/bin/bash', timeoutMs = 60_000 } = {}) {
  const [folder, stop] = [tempFolder(), new AbortController()]
  const options = { spawn: spawn as OperatingSystem['spawn'], env: { SHELL, HOME: folder }, timeoutMs }
  return { folder, stop, result: runQuietLine(folder, line, stop.signal, options) }
}

// The two octal bytes form one "é" in UTF-8; the pause between them makes them arrive as separate
// chunks, which decoding chunk by chunk would garble.
it.each([
  [
    'joins a character that arrives in two pieces',
    String.raw`printf '\303'; sleep 0.1; printf '\251'; exit 3`,
    {},
    { out: 'é', code: 3 },
  ],
  ['caps the output', `printf '%${OUT_CAP * 9}s'`, {}, { out: ' '.repeat(OUT_CAP), code: 0 }],
  ['ends a line that runs too long', 'sleep 60', { timeoutMs: 100 }, { code: null, timedOut: true }],
  [
    'reports a shell that does not start',
    'true',
    { SHELL: '/no/such/bash' },
    { code: null, timedOut: false },
  ],
])('%s', async (_, line, options, result) => expect(await start(line, options).result).toMatchObject(result))

it('ends what the line started in the background when it is stopped', async () => {
  // The shell writes the loop's process id to the file pid, then waits, so it is still running
  // when the stop comes.
  const { folder, stop, result } = start(
    '(while :; do echo x >> beat; sleep 0.02; done) & echo $! > pid; wait',
  )
  // Stopping before both files exist could end the shell before its background loop has started.
  await soon(() => ['beat', 'pid'].every((name) => existsSync(join(folder, name)))).toBe(true)
  stop.abort()
  expect(await result).toMatchObject({ code: null, timedOut: false })
  const pid = readFileSync(join(folder, 'pid'), 'utf8').trim()
  // ps prints nothing for a process that is gone and Z for one that is dead but not yet collected;
  // both count as ended.
  await soon(async () => (await start(`ps -o stat= -p ${pid}`).result).out).toMatch(/^(?:Z|$)/)
})

it('does not hand a line to a shell that reads quotes differently than the policy', async () => {
  const spy = vi.fn((_shell: string) => spawn('/bin/true'))
  await runQuietLine(tempFolder(), 'ls', new AbortController().signal, {
    spawn: spy as unknown as OperatingSystem['spawn'],
    env: { SHELL: '/opt/homebrew/bin/fish' },
  })
  expect(spy.mock.calls[0]?.[0]).toBe('/bin/zsh')
})
