/*
 * Runs the bundle check on small archives written to disk, with the real unzip and with grep in
 * place of the property list tool. Each table row gives an archive, the announced version, the
 * running version and the expected result. After each row the temporary folder is listed, to show
 * that the check removed its own files. The last test drives the tool runner directly through its
 * failures.
 */
import { spawn } from 'node:child_process'
import { mkdtempSync, readdirSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test, vi } from 'vitest'
import type { OperatingSystem } from '../../platform/operating-system.ts'
import { checkDownloadedBundle, execBuffer } from './mac-bundle.ts'
import { bundleOf, zipOf } from './updates.testing.ts'

/** A fake of the macOS property list tool, which returns the first version-like text in the file. */
const os: Pick<OperatingSystem, 'spawn'> = {
  // The file is the last argument, as in the call that readWithPlutil makes. When grep finds no
  // match it exits with 1, which execBuffer turns into a rejection.
  spawn: (tool, args, options = {}) =>
    tool === '/usr/bin/plutil'
      ? spawn('grep', ['-ao', '[0-9]\\.[0-9]\\.[0-9]', args.at(-1)!], options)
      : spawn(tool, args, options),
}

// A separate temporary folder reveals leftover files.
vi.stubEnv('TMPDIR', mkdtempSync(join(tmpdir(), 'jarn-bundles-')))
afterAll(() => void vi.unstubAllEnvs())

function fileOf(bytes: Buffer): string {
  const path = join(mkdtempSync(join(tmpdir(), 'jarn-bundle-')), 'Jarn.zip')
  writeFileSync(path, bytes)
  return path
}

/**
 * The bytes 0xff and 0xfe are not valid UTF-8, so this list would not survive being decoded to
 * text and written back.
 */
const binaryPlist = Buffer.concat([
  Buffer.from('bplist00'),
  Buffer.from([0xff, 0xfe]),
  Buffer.from('1.4.0\n'),
])

const otherText = '{ CFBundleShortVersionString = "1.4.0"; }'

test.each<[string, Buffer, string | undefined, string, boolean, string | null]>([
  ['the announced version', bundleOf('1.4.0'), '1.4.0', '1.3.9', true, '1.4.0'],
  ['the version that runs', bundleOf('1.4.0'), '1.4.0', '1.4.0', false, '1.4.0'],
  ['another version', bundleOf('1.4.0'), '1.4.1', '1.3.9', false, '1.4.0'],
  ['no version', bundleOf(''), undefined, '1.3.9', false, null],
  ['a binary list', zipOf({ 'J.app/Contents/Info.plist': binaryPlist }), '1.4.0', '1.3.9', true, '1.4.0'],
  [
    'a list in another form',
    zipOf({ 'J.app/Contents/Info.plist': otherText }),
    '1.4.0',
    '1.3.9',
    true,
    '1.4.0',
  ],
  ['a nested app', zipOf({ 'x/J.app/Contents/Info.plist': binaryPlist }), '1.4.0', '1.3.9', false, null],
  ['no archive', Buffer.from('PK'), '1.4.0', '1.3.9', false, null],
])('checks a download with %s', async (_what, archive, feed, running, ok, bundleVersion) => {
  const file = fileOf(archive)
  expect(await checkDownloadedBundle(os, file, feed, running)).toEqual({ ok, bundleVersion })
  // Only the folders made by fileOf may remain; one starting with "jarn-update-plist-" would be a
  // leftover.
  expect(readdirSync(tmpdir()).filter((name) => !name.startsWith('jarn-bundle-'))).toEqual([])
})

test('fails the check when a tool fails, is missing or prints without end', async () => {
  await expect(execBuffer(os, '/bin/sh', ['-c', 'echo 1.4.0; exit 3'])).rejects.toThrow('ended with 3')
  await expect(execBuffer(os, '/bin/no-such-tool', [])).rejects.toThrow('ENOENT')
  // With exec, cat replaces the shell, so the kill reaches the process that writes.
  await expect(execBuffer(os, '/bin/sh', ['-c', 'exec cat /dev/zero'])).rejects.toThrow('too much')
})
