/*
 * Checks when sign-in addresses go to a file instead of the browser, and how that file is kept
 * private. The Windows part runs on any system, with made-up answers from `whoami` and `icacls`.
 */
import { mkdtempSync, readFileSync, statSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, posix, win32 } from 'node:path'
import { expect, it, vi } from 'vitest'
import { aclIsOwnerOnly, restrictToCurrentUser } from './owner-only-file.ts'
import { takeSignInAddress } from './sign-in-sink.ts'

const mac = { name: 'darwin', path: posix, run: vi.fn() } as const

it('writes sign-in addresses to the named file in a debugging run only', async () => {
  const file = join(mkdtempSync(join(tmpdir(), 'sink-')), 'addresses')
  const take = (releaseLocked = false) => takeSignInAddress('https://a.com/in', { releaseLocked, os: mac })
  vi.stubEnv('JARN_SIGNIN_URL_FILE', file)
  expect(await take()).toBe(false)
  vi.stubEnv('JARN_DEBUG', '1')
  // A locked release ignores the file even in a debugging run.
  expect(await take(true)).toBe(false)
  expect([await take(), await take()]).toEqual([true, true])
  expect(readFileSync(file, 'utf8')).toBe('https://a.com/in\nhttps://a.com/in\n')
  // The mask leaves only the permission bits, without the file type.
  expect(statSync(file).mode & 0o777).toBe(0o600)
  // A relative path is not accepted, so the browser has to open.
  vi.stubEnv('JARN_SIGNIN_URL_FILE', 'addresses')
  expect(await take()).toBe(false)
  expect(mac.run).not.toHaveBeenCalled()
  vi.unstubAllEnvs()
})

const PATH = 'C:\\Users\\Ann Lee\\signins.txt'
const USER = { name: 'desktop\\ann lee', sid: 'S-1-5-21-7' }
const DONE = '\nSuccessfully processed 1 files; Failed processing 0 files'

// The listings name the owner by name, the owner by SID, a second account, and nobody. The last
// must fail, since an empty list of rights proves nothing.
it.each([
  [`${PATH} DESKTOP\\Ann Lee:(F)\n${DONE}`, true],
  [`${PATH} S-1-5-21-7:(F)\n${DONE}`, true],
  [`${PATH} DESKTOP\\Ann Lee:(F)\n    BUILTIN\\Administrators:(F)\n${DONE}`, false],
  [DONE, false],
])('reads whether only the owner has rights from %j', (listing, expected) => {
  expect(aclIsOwnerOnly(listing, PATH, USER)).toBe(expected)
})

it('makes a file private on Windows, or says why not', async () => {
  const answers = { whoami: `"${USER.name}","${USER.sid}"\r\n`, icacls: `${PATH} DESKTOP\\Ann Lee:(F)` }
  const run = vi.fn(async (tool: string) => {
    const stdout = tool.endsWith('whoami.exe') ? answers.whoami : answers.icacls
    return { code: 0, stdout, stderr: '' }
  })
  const restrict = () =>
    restrictToCurrentUser(PATH, { name: 'win32', path: win32, run }, { SystemRoot: 'D:\\Win' })
  await restrict()
  // The first call asks `whoami` for the user, so the second is the one that sets the rights.
  expect(run.mock.calls[1]).toEqual([
    'D:\\Win\\System32\\icacls.exe',
    [PATH, '/inheritance:r', '/grant:r', '*S-1-5-21-7:F', '/q'],
  ])
  // The fake reads `answers` at each call, so this changes the listing that the next run checks.
  answers.icacls += '\nEveryone:(R)'
  await expect(restrict()).rejects.toThrow('still readable by another Windows account')
  answers.whoami = ''
  await expect(restrict()).rejects.toThrow('Could not read the signed-in Windows user')
})
