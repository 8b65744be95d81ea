/** Prints a repository's settings as `riskySetting` reads them. */
export const LIST_SETTINGS = ['config', '--list', '--show-scope', '--null']

/** `git status` and `git diff` also run git in each submodule, under that one's settings. */
export const LIST_SUBMODULE_SETTINGS = [
  ...['-c', 'core.fsmonitor=false', 'submodule', 'foreach', '--quiet', '--recursive', 'git'],
  ...LIST_SETTINGS,
]

/** With "--help", git starts the configured manual viewer or browser. */
export const RISKY_KEY =
  /^(?:(?:filter|man|browser)\..+|diff\.(?:external|.+\.(?:textconv|command))|merge\..+\.driver|gpg\.(?:.+\.)?program|lfs\.(?:extension|customtransfer)\..+|core\.(?:worktree|alternaterefscommand))$/s
/** Programs that convert each file which git reads or writes. */
export const FILTER_KEY = /^filter\..+\.(?:clean|smudge|process)$/s
/** Programs that git starts to reach another repository. */
export const CONNECTION_KEY =
  /^(?:core\.(?:sshcommand|gitproxy|askpass|alternaterefscommand)|credential\..+|remote\..+\.(?:uploadpack|receivepack|vcs))$/s
const GIT_LFS_FILTER = /^filter\.lfs\.\w+\n(?:git-lfs (?:clean|smudge|filter-process)[\w% -]*|true|false)$/

/**
 * The scopes that no repository can write: "command" holds what Jarn itself sets for the call, and "unknown" the settings
 * file that comes with Apple's git.
 */
export const TRUSTED_SCOPES = ['system', 'global', 'command', 'unknown']

/** The repository's own settings, which may have come with a download, whose keys match. */
export const ownSettings = (listing: string, keys: readonly RegExp[]): string[] =>
  [...listing.matchAll(/([^\0]*)\0([^\0]*)\0/g)]
    .filter(([, scope = '', entry = '']) => !TRUSTED_SCOPES.includes(scope) && !GIT_LFS_FILTER.test(entry))
    .map(([, , entry = '']) => entry.split('\n')[0]!)
    .filter((key) => keys.some((pattern) => pattern.test(key)))

/** The first of the repository's own settings that can start a program in some call of git. */
export const riskySetting = (listing: string): string | undefined => ownSettings(listing, [RISKY_KEY])[0]
