import { runTool } from '../../../platform/run-tool.ts'
import type { RunGit } from '../../desktop/toolchain/git/run-git.ts'
import { createFolderReader } from './folder-reader.ts'
import type { GuardedFolders } from './guarded-folders.ts'

const runGit: RunGit = async (cwd, args) => {
  const { code, stdout, stderr } = await runTool('git', ['-c', 'core.fsmonitor=false', ...args], { cwd })
  if (code !== 0) throw new Error(stderr)
  return stdout
}

/** For tests: a reader of real folders, of which none is guarded unless the test says so. */
export const testReader = (
  isBlockedPath: (path: string) => boolean = () => false,
  guarded: Pick<GuardedFolders, 'folderOf' | 'isGranted'> = {
    folderOf: () => '',
    isGranted: async () => true,
  },
) => createFolderReader({ system: 'linux', blocked: { isBlockedPath }, guarded, runGit })
