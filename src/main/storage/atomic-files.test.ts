/*
 * Runs the synchronous and the asynchronous atomic write through the same tests on a real
 * temporary folder: contents, permissions, clean-up after a failure and a missing folder. The
 * retries of `renameOver` are tested apart, with a fake rename and a fake sleep, so that Windows
 * behaviour can be checked on any system and without waiting.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, describe, expect, it } from 'vitest'
import { RENAME_RETRY_MS, renameOver, writeFileAtomic, writeFileAtomicSync } from './atomic-files.ts'

/**
 * New for each test, so that a listing shows only what that test has written.
 */
let folder: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'jarn-atomic-'))
})
afterEach(() => rmSync(folder, { recursive: true }))

/**
 * The mask removes the bits for the file type and leaves the permissions.
 */
const modeOf = (path: string) => statSync(path).mode & 0o777

describe.each([
  {
    name: 'writeFileAtomicSync',
    // The async wrapper turns a thrown error into a rejection, so both variants can be checked
    // with `rejects`.
    write: async (...args: Parameters<typeof writeFileAtomicSync>) => writeFileAtomicSync(...args),
  },
  { name: 'writeFileAtomic', write: writeFileAtomic },
])('$name', ({ write }) => {
  it('replaces the whole file with a private one and leaves no temporary file', async () => {
    const path = join(folder, 'deep', 'er', 'store.json')
    // The first content is longer than the second, so writing over it in place without shortening
    // the file would leave a rest behind.
    await write(path, 'a much longer first content')
    await write(path, Buffer.from('short'))
    expect(readFileSync(path, 'utf8')).toBe('short')
    expect(readdirSync(join(folder, 'deep', 'er'))).toEqual(['store.json'])
    // Both folders were missing, and each has to be private, not only the innermost.
    expect([modeOf(path), modeOf(join(folder, 'deep')), modeOf(join(folder, 'deep', 'er'))]).toEqual([
      0o600, 0o700, 0o700,
    ])
    // The mode of the new write counts, not that of the file it replaces.
    await write(path, 'open to read', { mode: 0o644 })
    expect(modeOf(path)).toBe(0o644)
  })

  it('leaves the target unchanged and no temporary file when it fails', async () => {
    const target = join(folder, 'target')
    // A file can't be renamed over a folder with something in it. The temporary file is therefore
    // written first and the failure comes at the last step, where the clean-up matters.
    mkdirSync(target)
    writeFileSync(join(target, 'inside'), 'old')
    await expect(write(target, 'new')).rejects.toThrow()
    // The temporary file would lie here, beside its target.
    expect(readdirSync(folder)).toEqual(['target'])
    expect(readFileSync(join(target, 'inside'), 'utf8')).toBe('old')
  })

  it('does not create the folder when `mkdir` is false', async () => {
    // The write of the temporary file fails already, as its folder is missing.
    await expect(write(join(folder, 'gone', 'file'), 'x', { mkdir: false })).rejects.toMatchObject({
      code: 'ENOENT',
    })
    expect(readdirSync(folder)).toEqual([])
  })
})

describe('renameOver', () => {
  // Only a held file on Windows is tried again. With five delays there are at most six attempts;
  // `ENOENT` and other systems get one.
  it.each([
    { platform: 'win32', code: 'EBUSY', failures: 99, attempts: RENAME_RETRY_MS.length + 1, ok: false },
    { platform: 'win32', code: 'EPERM', failures: 2, attempts: 3, ok: true },
    { platform: 'win32', code: 'ENOENT', failures: 1, attempts: 1, ok: false },
    { platform: 'darwin', code: 'EBUSY', failures: 1, attempts: 1, ok: false },
  ] as const)('on $platform with $code $failures times tries $attempts times', async (given) => {
    let attempts = 0
    const waits: number[] = []
    const renamed = renameOver('from', 'to', {
      platform: given.platform,
      // Notes the delay and returns at once.
      sleep: async (ms) => waits.push(ms),
      rename: async () => {
        attempts += 1
        // Fails for the given number of attempts and then succeeds: two failures mean success at
        // the third.
        if (attempts <= given.failures) throw Object.assign(new Error('held'), { code: given.code })
      },
    })
    await (given.ok ? renamed : expect(renamed).rejects.toMatchObject({ code: given.code }))
    expect(attempts).toBe(given.attempts)
    // One wait lies between two attempts: three attempts wait 10 and 30 ms, and a single one waits
    // for nothing.
    expect(waits).toEqual(RENAME_RETRY_MS.slice(0, given.attempts - 1))
  })
})
