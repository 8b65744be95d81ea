/*
 * Checks the developer sign-in and the two file helpers with fakes and a temporary folder, so that
 * no test runs the real keychain tool. The sign-in table starts from dependencies that lead to a
 * sign-in, and each row overrides at most one of them, so its result shows what that one change
 * does.
 */
import { mkdirSync, mkdtempSync, rmSync, utimesSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it, onTestFinished } from 'vitest'
import type { DesktopConfig } from './configuration.ts'
import { findLatestLoopDir, maybeDevAutoSignIn, readDevCredential, readTailBytes } from './developer.ts'

/**
 * The cast leaves out the other settings, as the sign-in reads only the backend's address.
 */
const config = { supabaseUrl: 'http://127.0.0.1:47810' } as DesktopConfig
/** A fake of the macOS keychain tool with one stored password. */
const mac = {
  name: 'darwin' as const,
  // With `-w` the tool prints the password, without it the attributes. The space before the line
  // break belongs to the password, which shows that only the break is cut off.
  run: async (_tool: string, args: readonly string[]) => ({
    code: 0,
    stderr: '',
    stdout: args.includes('-w') ? 'pass word \n' : 'attributes:\n    "acct"<blob>="dev@jarn.test"\n',
  }),
}
const empty = { name: 'darwin' as const, run: async () => ({ code: 44, stdout: '', stderr: 'not found' }) }

it('finds the developer’s account in the environment, then in the keychain', async () => {
  const environment = { JARN_DEV_AUTOSIGNIN_EMAIL: ' a@b.c ', JARN_DEV_AUTOSIGNIN_PASSWORD: ' x ' }
  expect(await readDevCredential({ os: mac, environment })).toEqual({ email: 'a@b.c', password: ' x ' })
  expect(await readDevCredential({ os: mac, environment: {} })).toEqual({
    email: 'dev@jarn.test',
    password: 'pass word ',
  })
  // The same fake would give an account, so the system's name alone ends the search here.
  expect(await readDevCredential({ os: { ...mac, name: 'win32' }, environment: {} })).toBeUndefined()
  expect(await readDevCredential({ os: empty, environment: {} })).toBeUndefined()
})

it.each([
  { given: {}, result: 'signed_in', line: 'dev auto sign-in: signed in as dev@jarn.test' },
  { given: { locked: true }, result: 'skipped' },
  { given: { hasSession: () => true }, result: 'skipped' },
  { given: { os: empty }, result: 'skipped' },
  {
    given: { signIn: async () => ({ ok: false, code: 'bad-password' }) },
    result: 'failed',
    line: 'dev auto sign-in failed (bad-password)',
  },
  {
    given: { signIn: () => Promise.reject(new Error('pass word')) },
    result: 'failed',
    line: 'dev auto sign-in failed (exception)',
  },
])('signs in automatically: $result $line', async ({ given, result, line }) => {
  const lines: string[] = []
  const deps = {
    locked: false,
    hasSession: () => false,
    signIn: async () => ({ ok: true }),
    log: (text: string) => lines.push(text),
    os: mac,
    environment: {},
  }
  expect(await maybeDevAutoSignIn(config, { ...deps, ...given })).toBe(result)
  // A skipped start logs nothing. The rejected sign-in carries the password in its message, which
  // must not reach the log.
  expect(lines).toEqual(line ? [`[jarn-desktop] ${line}`] : [])
})

it('reads the end of a file and finds the latest run', () => {
  const folder = mkdtempSync(join(tmpdir(), 'jarn-aids-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  expect(findLatestLoopDir(folder)).toBeUndefined()
  for (const [name, at] of Object.entries({ first: 100, latest: 300, second: 200 })) {
    mkdirSync(join(folder, 'loop', name), { recursive: true })
    // The latest time is on neither the first nor the last name, so an order by name or by
    // creation would fail.
    utimesSync(join(folder, 'loop', name), at, at)
  }
  // This entry is the newest of all, but a file is no run.
  writeFileSync(join(folder, 'loop', 'newer-file'), '')
  expect(findLatestLoopDir(folder)).toBe(join(folder, 'loop', 'latest'))

  const path = join(folder, 'log')
  writeFileSync(path, '')
  expect([readTailBytes(path, 4), readTailBytes(folder, 4), readTailBytes(`${path}2`, 4)]).toEqual([
    undefined,
    undefined,
    undefined,
  ])
  writeFileSync(path, 'first last')
  // The file has 10 bytes: 4 gives its end, and 100 is cut down to the whole file.
  expect([4, 100].map((bytes) => String(readTailBytes(path, bytes)))).toEqual(['last', 'first last'])
})
