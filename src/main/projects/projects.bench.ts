/*
 * Measures how long it takes to find a project by name and to diagnose its repository, on a tree
 * built in a temporary folder. Building the tree and committing the files happen before the clocks
 * start, so they don't count. Each result is checked before the figures are returned, since a
 * quick miss would otherwise look like a good time.
 */
import { execFileSync } from 'node:child_process'
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, posix } from 'node:path'
import type { Figure } from '../../../scripts/figure.ts'
import { runGitOf } from '../desktop/toolchain/git/git.testing.ts'
import { createDoctor } from './doctor/doctor.ts'
import { BackgroundProjectRegistry } from './registry/project-registry.ts'

const ENTRIES = 10_000
const IN_FOLDER = 100

/** A repository of 10,000 files, in a home folder with as many other folders. */
export default async function measureProjects(): Promise<Figure[]> {
  const home = mkdtempSync(join(tmpdir(), 'jarn-projects-'))
  const root = join(home, 'code/part-50/shop')
  try {
    for (let n = 0; n < ENTRIES; n++) {
      // For n = 5042 this makes code/part-50/thing-5042 beside the shop, and the file
      // part-50/5042.ts within it.
      mkdirSync(join(home, `code/part-${Math.floor(n / IN_FOLDER)}/thing-${n}`), { recursive: true })
      const folder = join(root, `part-${Math.floor(n / IN_FOLDER)}`)
      // The first file of each hundred creates the folder that the next 99 share.
      if (n % IN_FOLDER === 0) mkdirSync(folder, { recursive: true })
      writeFileSync(join(folder, `${n}.ts`), `export const value = ${n}\n`)
    }
    const git = (...args: string[]) => execFileSync('git', ['-C', root, ...args])
    git('init', '-q')
    git('add', '-A')
    // The identity is given for this one commit, so it doesn't depend on the machine's git
    // settings.
    git('-c', 'user.name=a', '-c', 'user.email=a@b.c', 'commit', '-qm', 'Start')

    const os = { name: 'linux', path: posix, homeFolder: home } as const
    const registry = new BackgroundProjectRegistry({
      os,
      folderAccess: async () => 'granted',
      isBlockedPath: () => false,
    })
    let began = performance.now()
    const found = await registry.find('shop', { extraRoots: [join(home, 'code')], budgetMs: 750 })
    const findMs = performance.now() - began
    if (found[0]?.projectPath !== root) throw new Error('The project was not found.')

    const doctor = createDoctor({ os, runGit: runGitOf(home), env: {}, writeFile: async () => {} })
    began = performance.now()
    const { isRepo } = await doctor.diagnoseRepo(root)
    const diagnoseMs = performance.now() - began
    if (!isRepo) throw new Error('The repository was not read.')
    return [
      { name: `finding a project among ${ENTRIES} folders`, value: findMs, unit: 'ms', limit: 750 },
      { name: `diagnosing a repository of ${ENTRIES} files`, value: diagnoseMs, unit: 'ms', limit: 1000 },
    ]
  } finally {
    // Runs after a failed check as well, so the 20,000 entries don't stay behind.
    rmSync(home, { recursive: true })
  }
}
