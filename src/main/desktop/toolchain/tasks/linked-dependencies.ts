import { randomUUID } from 'node:crypto'
import { existsSync } from 'node:fs'
import { lstat, realpath, rename, rm } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import type { OperatingSystem } from '../../../../platform/operating-system.ts'

const FOLDERS_MAX = 8
const CLONE_TIMEOUT_MS = 10 * 60_000

type System = Pick<OperatingSystem, 'name' | 'run'>

async function replaceLink(os: System, link: string): Promise<void> {
  const target = os.name === 'darwin' && (await realpath(link).catch(() => null))
  const clone = join(dirname(link), `.node_modules-own-${randomUUID().slice(0, 8)}`)
  const copied =
    target &&
    (await os.run('/bin/cp', ['-cR', target, clone], { timeoutMs: CLONE_TIMEOUT_MS }).catch(() => null))
  try {
    await rm(link, { force: true })
    if (copied && copied.code === 0) await rename(clone, link).catch(() => {})
  } finally {
    await rm(clone, { recursive: true, force: true }).catch(() => {})
  }
}

/**
 * Replaces each linked node_modules at and above the folder by a clone, or by nothing where cloning fails.
 * Rejects when a link can't be removed, because a command would then write into the user's project.
 */
export async function ownLinkedDependencies(os: System, cwd: string): Promise<void> {
  for (let folder = cwd, count = 0; count < FOLDERS_MAX; folder = dirname(folder), count++) {
    const link = join(folder, 'node_modules')
    if ((await lstat(link).catch(() => null))?.isSymbolicLink()) await replaceLink(os, link)
    if (existsSync(join(folder, '.git')) || folder === dirname(folder)) return
  }
}
