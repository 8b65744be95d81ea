/*
 * Times two steps on a temporary repository: making a task's copy of it, then writing the patch of
 * one changed file. The setup stays outside the clock, and each figure carries its limit in
 * milliseconds.
 */
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Figure } from '../../../../scripts/figure.ts'
import { createRepository, writeFiles } from '../../desktop/toolchain/git/git.testing.ts'
import { copiesFor } from './copies.testing.ts'

const FOLDERS = 100
const FILES_IN_EACH = 100

export default async function measureProjectCopies(): Promise<Figure[]> {
  const home = mkdtempSync(join(tmpdir(), 'jarn-copies-'))
  try {
    const text = 'A line of a source file.\n'.repeat(100)
    // Spreads the files round-robin over the folders: 0 gives `0/0.ts`, 101 gives `1/101.ts`.
    const names = Array.from({ length: FOLDERS * FILES_IN_EACH }, (_, at) => `${at % FOLDERS}/${at}.ts`)
    const { root } = createRepository(home, 'shop', Object.fromEntries(names.map((name) => [name, text])))
    // One edited and one untracked file, so the copy has uncommitted work to carry too.
    writeFiles(root, { '0/0.ts': 'an edit\n', 'new.ts': text })
    const copies = copiesFor(home)
    const folder = join(home, 'task')
    mkdirSync(folder)

    const began = performance.now()
    const workspace = await copies.createBackgroundWorkspace(root, folder)
    const copied = performance.now()
    // Overwrites a committed file, so the patch is not empty. This small write counts towards the
    // second figure.
    writeFiles(workspace.path, { '1/1.ts': 'a change\n' })
    await copies.workspaceDiff(workspace, folder)
    const compared = performance.now()
    return [
      {
        name: `copy of a repository with ${names.length} files`,
        value: copied - began,
        unit: 'ms',
        limit: 3000,
      },
      { name: "patch of the copy's changes", value: compared - copied, unit: 'ms', limit: 1000 },
    ]
  } finally {
    rmSync(home, { recursive: true })
  }
}
