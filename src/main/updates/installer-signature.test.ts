/*
 * Tests the signature check with a fake run function, so PowerShell is never started. The first
 * table feeds in one answer per row and expects a reason and a transient flag, and it also looks
 * at the command that was built. The second table holds input that must be turned down before
 * anything is run.
 */
import { expect, test, vi } from 'vitest'
import type { OperatingSystem, ToolResult } from '../../platform/operating-system.ts'
import { checkInstallerSignature } from './installer-signature.ts'

const cacheDir = 'C:\\Users\\Ada\\AppData\\Local\\jarn-updater\\pending'
const installer = `${cacheDir}\\Jarn Setup 1.4.0.exe`
const publishers = ['Example Corp', 'O=Example']

/**
 * An Error makes the run reject, while a partial result is laid over a successful, empty one.
 */
function createTools(answer: Partial<ToolResult> | Error) {
  const run = vi.fn<OperatingSystem['run']>(async () => {
    if (answer instanceof Error) throw answer
    return { code: 0, stdout: '', stderr: '', ...answer }
  })
  return { run }
}

/**
 * A report that would be accepted, with single fields replaced by the given changes.
 */
const report = (changes: object = {}) => ({
  stdout: JSON.stringify({ Status: 0, Path: installer, Subject: 'CN=Example Corp, C=US', ...changes }),
})

// The last column is true where the check gave no usable answer, and false where it reached a
// verdict on the file.
test.each<[string, Partial<ToolResult> | Error, string | null, boolean]>([
  ['a valid signature', report(), null, false],
  ['a marked and broken line', { stdout: `\uFEFF${report().stdout}\r\n` }, null, false],
  ['the path in other letters', report({ Path: installer.toUpperCase() }), null, false],
  ['another file', report({ Path: 'C:\\Jarn.exe' }), 'the signature check looked at another file', false],
  ['a bad signature', report({ Status: 3 }), "the installer's signature is not valid (status 3)", false],
  [
    'another signer',
    report({ Subject: 'CN=Mallory' }),
    'the installer is signed by CN=Mallory, not Example Corp | O=Example',
    false,
  ],
  [
    'no signer',
    report({ Subject: '' }),
    'the installer is signed by nobody, not Example Corp | O=Example',
    false,
  ],
  ['a status in words', report({ Status: 'Valid' }), 'the signature check gave no readable answer', true],
  [
    'two lines',
    { stdout: `${report().stdout}\n${report().stdout}` },
    'the signature check gave no readable answer',
    true,
  ],
  ['an error text', { ...report(), stderr: 'oh' }, 'the signature check wrote an error', true],
  ['a failed run', { ...report(), code: 1 }, 'the signature check did not finish (exit 1)', true],
  [
    'a run out of time',
    Object.assign(new Error('late'), { code: 'ETIMEDOUT' }),
    'the signature check did not finish (exit none)',
    true,
  ],
])('an answer with %s', async (_what, answer, reason, transient) => {
  const os = createTools(answer)
  // The program path must follow this SystemRoot on drive D, and neither spelling of the module
  // path may reach the child process with its value.
  const environment = { SystemRoot: 'D:\\Windows', PSModulePath: 'D:\\Mallory', PSMODULEPATH: 'D:\\Mallory' }
  expect(await checkInstallerSignature(publishers, installer, { os, cacheDir, environment })).toEqual({
    reason,
    transient,
  })
  const [program, args, options] = os.run.mock.calls[0]!
  expect(program).toBe('D:\\Windows\\System32\\WindowsPowerShell\\v1.0\\powershell.exe')
  // The file name travels in an environment variable, so it must not show up among the arguments.
  expect(args.join(' ')).not.toContain('Jarn Setup')
  expect(options?.environment).toEqual({
    PSModulePath: undefined,
    PSMODULEPATH: undefined,
    JARN_UPDATE_FILE: installer,
  })
})

// The path with ".." resolves to the folder above the cache, and the one with "more" lies a level
// too deep. Only the last row is transient, because a relative SystemRoot says something about the
// machine and not about the installer.
test.each([
  [['  '], installer, {}, 'no publisher to check against', false],
  [publishers, `${cacheDir}\\more\\Jarn.exe`, {}, 'is not a plain installer in the update cache', false],
  [publishers, `${cacheDir}\\..\\Jarn.exe`, {}, 'is not a plain installer in the update cache', false],
  [publishers, `${cacheDir}\\Jarn.exe:x.exe`, {}, 'is not a plain installer in the update cache', false],
  [publishers, 'Jarn.exe', {}, 'is not a plain installer in the update cache', false],
  [publishers, installer, { SystemRoot: 'Windows' }, 'no system folder', true],
])('nothing is run for %j and %s', async (names, path, environment, reason, transient) => {
  const os = createTools(report())
  const verdict = await checkInstallerSignature(names, path, { os, cacheDir, environment })
  // The rows give just a part of the reason, hence the loose match.
  expect(verdict).toEqual({ reason: expect.stringContaining(reason), transient })
  expect(os.run).not.toHaveBeenCalled()
})
