import type { Variables } from '../login-path.ts'
import type { RunGit } from './run-git.ts'

interface FetchOptions {
  timeoutMs: number
  /** Fetches only this branch into FETCH_HEAD, and moves none of the user's remote branches. */
  branch?: string
}

/** Resolves to whether the fetch succeeded. It never asks the user for a password. */
export type FetchOrigin = (root: string, options: FetchOptions) => Promise<boolean>

/**
 * Lets git reach another repository as the user, without a prompt. `env` is Jarn's own environment: its SSH agent signs
 * the user in.
 */
export async function connectionEnvironment(
  runGit: RunGit,
  env: Variables,
  folder: string,
): Promise<Record<string, string | undefined>> {
  const ownSsh = await runGit(folder, ['config', '--get', 'core.sshCommand']).catch(() => '')
  return {
    SSH_AUTH_SOCK: env.SSH_AUTH_SOCK,
    SSH_ASKPASS_REQUIRE: 'never',
    ...(!ownSsh.trim() && {
      GIT_SSH_COMMAND: 'ssh -o BatchMode=yes -o ConnectTimeout=8 -o StrictHostKeyChecking=yes',
    }),
  }
}

export function createFetchOrigin(runGit: RunGit, env: Variables): FetchOrigin {
  return async (root, { timeoutMs, branch }) => {
    const range = branch ? ['--refmap=', 'origin', branch] : ['origin']
    const environment = await connectionEnvironment(runGit, env, root)
    return runGit(root, ['fetch', '--quiet', '--no-tags', '--no-recurse-submodules', ...range], {
      timeoutMs,
      environment,
    }).then(
      () => true,
      () => false,
    )
  }
}
