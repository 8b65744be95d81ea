/*
 * Checks that a failed or interrupted write never costs the user the old text. Real failures come
 * from a child process with a file size limit; interruptions are staged by laying out the kept
 * files by hand and then running the restore.
 */
import { spawnSync } from 'node:child_process'
import { existsSync, mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { tempFolder } from '../../../tests/temp-folder.testing.ts'
import { createUserFiles, type WriteMode } from './user-files.ts'

const OLD = 'The old text.\n'
const NEW = 'A new text, and more of this.\n'

/** Writes 100 kB in a process whose files may hold a few kB, which fails halfway as on a full disk. */
function writeTooMuch(path: string, mode: WriteMode): string {
  // With -e there is no script path in argv, so the module, the target and the folder are
  // arguments 1, 2 and 3.
  const script = `import(process.argv[1]).then((module) => module.createUserFiles(process.argv[3]).write(process.argv[2], 'x'.repeat(1e5), '${mode}'))`
  const command = [
    process.execPath,
    '-e',
    script,
    join(import.meta.dirname, 'user-files.ts'),
    path,
    tempFolder(),
  ]
  // The second 'sh' only fills $0, so "$@" is exactly the command, which inherits the limit. The
  // rejected write ends up in stderr.
  return spawnSync('sh', ['-c', 'ulimit -f 8; exec "$@"', 'sh', ...command], { encoding: 'utf8' }).stderr
}

it.each<[WriteMode, string | undefined]>([
  ['create', undefined],
  ['append', OLD],
  ['replace', OLD],
])('leaves the file as it was when there is no room to %s it', (mode, before) => {
  const path = join(tempFolder(), 'list.txt')
  if (before) writeFileSync(path, before)
  expect(writeTooMuch(path, mode)).toContain('EFBIG')
  expect(existsSync(path) ? readFileSync(path, 'utf8') : undefined).toBe(before)
})

// OLD has 14 bytes: the 7 of 'Short.\n' need the file truncated, the 30 of NEW need it to grow.
it.each(['Short.\n', NEW])('replaces the text with %j in the same file', async (text) => {
  const path = join(tempFolder(), 'list.txt')
  writeFileSync(path, OLD)
  const { ino } = statSync(path)
  const folder = tempFolder()
  await createUserFiles(folder).write(path, text, 'replace')
  // An unchanged inode shows that the file was written in place and not swapped for another.
  expect([readFileSync(path, 'utf8'), statSync(path).ino]).toEqual([text, ino])
  expect(readdirSync(folder)).toEqual([])
})

// The first content mimics the order of writing: the part beyond byte 14 came first and ends in
// zeros, then 5 bytes of the start. The user's edit has a '.' at index 10, where OLD has 'x' and
// NEW ',', so no cut-off write explains it.
it.each([
  ['a write that was cut off', `${NEW.slice(0, 5)}${OLD.slice(5)}${NEW.slice(OLD.length, -4)}\0\0`, OLD],
  ['a write that had ended', NEW, undefined],
  ['a write that had not begun', OLD, undefined],
  ['an edit of the user since', 'A new text. Mine!\n', undefined],
])('after %s, the next start restores what it has to', async (_name, found, restored) => {
  const folder = tempFolder()
  const path = join(tempFolder(), 'list.txt')
  writeFileSync(path, found)
  const kept = { before: OLD, after: NEW, path }
  mkdirSync(join(folder, '1'))
  for (const [name, content] of Object.entries(kept)) writeFileSync(join(folder, '1', name), content)
  expect(await createUserFiles(folder).restoreUnfinished()).toEqual(restored ? [path] : [])
  expect([readFileSync(path, 'utf8'), readdirSync(folder)]).toEqual([restored ?? found, []])
})
