/*
 * Checks that a failed write leaves the user's file unchanged, and that replacing a text keeps the
 * same file. The first needs a write that really runs out of room, so it happens in a child
 * process under a file size limit, while the second runs in the test's own process.
 */
import { spawnSync } from 'node:child_process'
import { existsSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { tempFolder } from '../../../../../tests/temp-folder.testing.ts'
import { type WriteMode, writeWhole } from './write-whole.ts'

const OLD = 'The old text.\n'

/** Writes 100 kB in a process whose files may hold a few kB, which fails halfway as on a full disk. */
function writeTooMuch(path: string, mode: WriteMode): string {
  const script = `import(process.argv[1]).then(({ writeWhole }) => writeWhole(process.argv[2], 'x'.repeat(1e5), '${mode}'))`
  const command = [process.execPath, '-e', script, join(import.meta.dirname, 'write-whole.ts'), path]
  // The limit holds for this shell and the process it becomes, so the test runner keeps its own.
  // The second `sh` only fills `$0`, which leaves `"$@"` as exactly the node command.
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

it.each(['Short.\n', 'A new text that is longer.\n'])(
  'replaces the text with %j in the same file',
  async (text) => {
    const path = join(tempFolder(), 'list.txt')
    writeFileSync(path, OLD)
    const { ino } = statSync(path)
    await writeWhole(path, text, 'replace')
    // An equal inode shows that the write was in place. The 7 bytes of "Short." and its line break
    // also show that the rest of the 14 old bytes is cut off.
    expect([readFileSync(path, 'utf8'), statSync(path).ino]).toEqual([text, ino])
  },
)
