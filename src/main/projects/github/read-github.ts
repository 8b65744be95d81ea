import type { GhResult, RunGh } from '../../desktop/toolchain/github/run-gh.ts'
import { isAllowedGhRead } from './gh-commands.ts'

/** `isAllowed` replaces the check of the arguments, for a fixed read of the caller's own. */
export type ReadGitHub = (
  args: readonly string[],
  timeoutMs: number,
  isAllowed?: (args: readonly string[]) => boolean,
) => Promise<GhResult>

/** Refuses everything but the known reads before a process starts. */
export const createReadGitHub =
  (runGh: RunGh): ReadGitHub =>
  async (args, timeoutMs, isAllowed = isAllowedGhRead) =>
    isAllowed(args) ? runGh(args, { timeoutMs }) : { out: '', failure: 'failed' }
