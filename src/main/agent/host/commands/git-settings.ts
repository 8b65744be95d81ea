/** Prints a repository's settings as `riskySetting` reads them. */
export const LIST_SETTINGS = ['config', '--list', '--show-scope', '--null']

/** `git status` and `git diff` also run git in each submodule, under that one's settings. */
export const LIST_SUBMODULE_SETTINGS = [
  ...['-c', 'core.fsmonitor=false', 'submodule', 'foreach', '--quiet', '--recursive', 'git'],
  ...LIST_SETTINGS,
]

/** With "--help", git starts the configured manual viewer or browser. */
const RISKY_KEY =
  /^(?:(?:filter|man|browser)\..+|diff\.(?:external|.+\.(?:textconv|command))|merge\..+\.driver|gpg\.(?:.+\.)?program|lfs\.(?:extension|customtransfer)\..+|core\.(?:worktree|alternaterefscommand))$/s
const GIT_LFS_FILTER = /^filter\.lfs\.\w+\n(?:git-lfs (?:clean|smudge|filter-process)[\w% -]*|true|false)$/

/** The first of the repository's own settings, which may have come with a download, that can start a program. */
export function riskySetting(listing: string): string | undefined {
  return [...listing.matchAll(/([^\0]*)\0([^\0]*)\0/g)]
    .filter(
      ([, scope, entry = '']) => scope !== 'system' && scope !== 'global' && !GIT_LFS_FILTER.test(entry),
    )
    .map(([, , entry = '']) => entry.split('\n')[0]!)
    .find((key) => RISKY_KEY.test(key))
}
