/*
 * Reads folders, files and git output only after a path has passed two gates: the user's blocked
 * folders and the grant for guarded ones. The reading methods share one check, which tests the
 * path as written and then its real path. A refusal gives the same answer as a failed read (an
 * empty list, null, false or empty text), so callers can't tell the two apart.
 */
import { readdir, readFile, realpath, stat } from 'node:fs/promises'
import { join } from 'node:path'
import type { SystemName } from '../../../platform/operating-system.ts'
import type { FolderReader } from '../../desktop/folder-reader.ts'
import type { RunGit } from '../../desktop/toolchain/git/run-git.ts'
import type { BlockedFolders } from './blocked-folders.ts'
import type { GuardedFolders } from './guarded-folders.ts'

const TEXT_MAX_BYTES = 1024 * 1024

interface FolderReaderDeps {
  system: SystemName
  blocked: Pick<BlockedFolders, 'isBlockedPath'>
  guarded: Pick<GuardedFolders, 'folderOf' | 'isGranted'>
  runGit: RunGit
}

export function createFolderReader({ system, blocked, guarded, runGit }: FolderReaderDeps): FolderReader {
  const isBlocked = blocked.isBlockedPath

  async function isOpen(path: string): Promise<boolean> {
    if (isBlocked(path)) return false
    const guard = guarded.folderOf(path)
    return !guard || guarded.isGranted(guard)
  }
  /** The path itself comes first: following a link inside a guarded folder may already raise the system's prompt. */
  const mayRead = async (path: string) =>
    (await isOpen(path)) && isOpen(await realpath(path).catch(() => path))

  return {
    isBlocked,
    mayRead,
    async entries(folder) {
      if (!(await mayRead(folder))) return []
      const entries = await readdir(folder, { withFileTypes: true }).catch(() => [])
      // An open folder may hold a blocked one, so each child's path is checked too, and a blocked
      // child is left out of the listing.
      return entries.filter(({ name }) => !isBlocked(join(folder, name)))
    },
    async text(path, maxBytes = TEXT_MAX_BYTES) {
      if (!(await mayRead(path))) return null
      const facts = await stat(path).catch(() => null)
      // On macOS a file without blocks lies in cloud storage, and reading it would start a download.
      const isEvicted = system === 'darwin' && facts?.blocks === 0 && facts.size > 0
      // A file of exactly 1,048,576 bytes still passes the default limit, and one byte more gives
      // null. An empty file has no blocks either, so the size test above keeps it readable.
      if (!facts?.isFile() || facts.size > maxBytes || isEvicted) return null
      return readFile(path, 'utf8').catch(() => null)
    },
    exists: async (path) => (await mayRead(path)) && (await stat(path).catch(() => null)) !== null,
    git: async (folder, args, options) =>
      (await mayRead(folder)) ? runGit(folder, args, options).catch(() => '') : '',
  }
}
