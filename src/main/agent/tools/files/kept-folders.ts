import { constants } from 'node:fs'
import { open, readdir } from 'node:fs/promises'
import type { LoopStep } from '../../../../shared/loop/plan/loop-plan.ts'
import {
  folderAccessLine,
  PROTECTED_CHILDREN,
  protectedFolderOf,
} from '../../../safety/blocked-folders/guarded-folders.ts'
import { errorCode } from '../../../storage/disk-full.ts'
import { fileActionOf } from '../../loop/plan/shape-steps.ts'
import { linkStatOf } from './disk.ts'
import { resolveUserPath } from './paths/user-path.ts'
import { mayList } from './search-names.ts'
import type { Workspace } from './workspace.ts'

/** Opening a named pipe would otherwise wait for ever. */
const NONBLOCKING_READ = constants.O_RDONLY | (constants.O_NONBLOCK ?? 0)

/** Whether the system refuses to let Jarn read a file or folder. One that is missing isn't refused. */
async function isKept(path: string): Promise<boolean> {
  const failure = async (read: () => Promise<unknown>) => read().then(() => undefined, errorCode)
  const listing = await failure(() => readdir(path))
  const code =
    listing === 'ENOTDIR' ? await failure(async () => (await open(path, NONBLOCKING_READ)).close()) : listing
  return code === 'EPERM' || code === 'EACCES'
}

/** The folders of home that a search of all of it has listed. Reading another one could raise a question of the system. */
async function keptInHome(files: Workspace): Promise<string[]> {
  const { folder, rules } = files.home
  const listed = PROTECTED_CHILDREN.map((name) => rules.join(folder, name)).filter((path) =>
    mayList(files, folder, path),
  )
  const areKept = await Promise.all(
    listed.map(async (path) => !!(await linkStatOf(path))?.isDirectory() && isKept(path)),
  )
  return listed.filter((_path, at) => areKept[at])
}

/**
 * Asks the user for access when a step has found nothing because macOS keeps a folder from Jarn. Null when that isn't the
 * cause.
 */
export async function keptFolderLine(files: Workspace, step: LoopStep): Promise<string | null> {
  const { home, system } = files
  if (system !== 'darwin') return null
  const named = fileActionOf(step) === 'find' ? String(step.input.under || '~') : (step.target ?? '')
  const path = resolveUserPath(named, home, 'read')
  // A name without a folder was looked for everywhere.
  const isAnywhere = path === home.folder || !/[\\/]/.test(named)
  const kept = (await isKept(path)) ? [path] : isAnywhere ? await keptInHome(files) : []
  if (kept.length === 0) return null
  const rules = { path: home.rules, homeFolder: home.folder }
  return folderAccessLine(
    rules,
    kept.map((each) => protectedFolderOf(rules, each)),
  )
}
