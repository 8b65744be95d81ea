/*
 * Resolves a path or a project name to a real folder, and runs git there to find the repository's
 * top and its risky settings. A path is taken as it stands, while a name goes through `findFolder`
 * first and, in `projectFolder` and `gitRoot`, through `findRoot` after that. Whatever the route,
 * the folder must pass `readableFolder` before it is returned, so the guard and the access check
 * hold for found repositories too. Refusals come back as a `why` text.
 */
import type { OperatingSystem } from '../../../../platform/operating-system.ts'
import { expandHome } from '../../../../shared/util/expand-home.ts'
import {
  LIST_SETTINGS,
  LIST_SUBMODULE_SETTINGS,
  riskySetting,
} from '../../../desktop/toolchain/git/settings.ts'
import type { Toolchain } from '../../../desktop/toolchain/toolchain.ts'
import type { GitRootResult } from '../../../projects/git/repository-root.ts'
import type { GuardedFolders } from '../../../safety/blocked-folders/guarded-folders.ts'
import { statOf } from '../../tools/files/disk.ts'
import { createPathAccess } from '../../tools/files/paths/access.ts'
import { homeOf } from '../../tools/files/paths/home.ts'
import type { FolderAnswer } from '../../tools/run/deps.ts'
import type { ExecOut } from './exec-out.ts'

const GIT_TIMEOUT_MS = 1500
const SETTINGS_TIMEOUT_MS = 10_000
/**
 * A path starts with "~", "/" or a drive such as "C:\". Anything else, "shop/src" included, is
 * treated as a project name.
 */
const IS_PATH = /^(?:[~/]|[a-z]:[\\/])/i

export interface FoldersDeps {
  os: Pick<OperatingSystem, 'homeFolder' | 'path'> & Partial<Pick<OperatingSystem, 'knownFolders'>>
  toolchain: Pick<Toolchain, 'resolveExecutable' | 'primeLoginPath'>
  execOut: ExecOut
  isBlockedPath(path: string): boolean
  /** The folders that the user is working in. */
  openFolders(): Promise<string[]>
  guarded: Pick<GuardedFolders, 'folderOf' | 'isGranted'>
  /** Finds the repository of a project by its name. */
  findRoot(project: string, openFolders: readonly string[]): Promise<GitRootResult>
  /** Finds the folder of the project that a name means, which need not be a repository. */
  findFolder(name: string): Promise<string | null>
}

/** Turns what the user or the planner named into a folder that Jarn may read. */
export function createFolders(deps: FoldersDeps) {
  const { os, toolchain, execOut, isBlockedPath, openFolders, guarded, findRoot, findFolder } = deps
  const home = homeOf(os.homeFolder, os.knownFolders)
  const access = createPathAccess(home, isBlockedPath)

  /** Throws a MissingToolError. */
  async function git(cwd: string, args: string[], timeoutMs = GIT_TIMEOUT_MS): Promise<string | null> {
    await toolchain.primeLoginPath()
    const result = await execOut(toolchain.resolveExecutable('git'), args, timeoutMs, { cwd })
    // An empty string is a success and differs from null, which covers a failed, stopped or
    // unstartable git. Trimming leaves NUL characters alone, so a `--null` listing keeps the final
    // one that `riskySetting` needs to match its last entry.
    return result?.code === 0 ? result.out.trim() : null
  }

  async function readableFolder(asked: string): Promise<FolderAnswer> {
    const path = IS_PATH.test(asked) ? asked : await findFolder(asked)
    if (!path) return { ok: false, why: 'not the name of a project; give its folder' }
    // The guard is asked before the path itself is looked up, so a folder that is not granted gets
    // its own answer even when it does not exist.
    const guard = guarded.folderOf(expandHome(path, os.homeFolder))
    if (guard && !(await guarded.isGranted(guard)))
      return { ok: false, why: `in ${guard}, which is not open to Jarn yet` }
    // A refusal by throwing ends in the same answer as a missing place. The stat and the result
    // both use the resolved path.
    const place = await access.existing(path, 'read').catch(() => null)
    return place && (await statOf(place.real))?.isDirectory()
      ? { ok: true, root: place.real }
      : { ok: false, why: 'not a folder Jarn may read' }
  }

  async function projectRoot(name: string): Promise<FolderAnswer> {
    const found = await findRoot(name, await openFolders())
    return found.ok ? readableFolder(found.root) : { ok: false, why: `not available: ${found.line}` }
  }

  return {
    readableFolder,

    /** The folder of a project, or the repository that the user is working in when none is named. */
    async projectFolder(asked: string): Promise<FolderAnswer> {
      // A failed path keeps its own reason, while a failed name gets a second try as a repository.
      // For an empty name `folder` is null, but then `IS_PATH` does not match either, so the
      // assertion holds.
      const folder = asked ? await readableFolder(asked) : null
      return folder?.ok || IS_PATH.test(asked) ? folder! : projectRoot(asked)
    },

    async gitRoot(asked: string): Promise<FolderAnswer> {
      const folder = await readableFolder(asked)
      if (!folder.ok) return IS_PATH.test(asked) ? folder : projectRoot(asked)
      // Git prints the way up to the top: "../" from shop/src, which resolves to shop, and nothing
      // at the top itself, which resolves to the same folder.
      const top = await git(folder.root, ['rev-parse', '--show-cdup'])
      if (top === null) return { ok: false, why: 'not a git repository' }
      // The top may lie above the folder that was checked, so it needs a check of its own.
      const repo = await readableFolder(os.path.resolve(folder.root, top))
      return repo.ok && home.partsOf(repo.root)?.length ? repo : { ok: false, why: 'not a repo Jarn reads' }
    },

    // Returns the reason not to run git there, or null. Settings that cannot be read count as a
    // reason.
    async riskyGitSetting(root: string): Promise<string | null> {
      const [own, ofSubmodules] = await Promise.all([
        git(root, LIST_SETTINGS, SETTINGS_TIMEOUT_MS),
        git(root, LIST_SUBMODULE_SETTINGS, SETTINGS_TIMEOUT_MS),
      ])
      if (own === null) return 'they could not be read'
      if (ofSubmodules === null) return 'those of a repository inside it could not be read'
      return riskySetting(own) ?? riskySetting(ofSubmodules) ?? null
    },
  }
}
