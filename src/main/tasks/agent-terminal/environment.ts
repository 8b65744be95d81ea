import type { SystemName } from '../../../platform/operating-system.ts'
import { foldersOf } from '../../desktop/toolchain/find-tool.ts'
import type { Variables } from '../../desktop/toolchain/login-path.ts'

/** What a program in the user's own terminal has. Jarn's settings and keys are not among them. */
const CARRIED =
  'HOME USER LOGNAME SHELL TMPDIR TMP TEMP LANG LC_ALL LC_CTYPE SSH_AUTH_SOCK XDG_CONFIG_HOME XDG_DATA_HOME CLAUDE_CONFIG_DIR CODEX_HOME HTTP_PROXY HTTPS_PROXY NO_PROXY http_proxy https_proxy no_proxy SystemRoot WINDIR ComSpec PATHEXT APPDATA LOCALAPPDATA USERPROFILE'.split(
    ' ',
  )
const HOME_FOLDERS = ['.local/bin', '.npm-global/bin', '.volta/bin', '.bun/bin', 'Library/pnpm']

interface EnvironmentOptions {
  system: SystemName
  home: string
  /** The folders of the user's login shell and of version managers. */
  toolFolders: readonly string[]
}

/** The environment of a coding agent that the user works with in a terminal. */
export function configuredCliEnvironment(
  env: Variables,
  { system, home, toolFolders }: EnvironmentOptions,
): Variables {
  const carried = Object.fromEntries(CARRIED.flatMap((name) => (env[name] ? [[name, env[name]]] : [])))
  const folders = [
    ...foldersOf(env.PATH ?? '', system),
    ...HOME_FOLDERS.map((folder) => `${carried.HOME ?? home}/${folder}`),
    ...(system === 'win32' && env.APPDATA ? [`${env.APPDATA}\\npm`] : []),
    ...toolFolders,
  ]
  return {
    HOME: home,
    ...carried,
    PATH: foldersOf(folders, system).join(system === 'win32' ? ';' : ':'),
    // The user is there to answer.
    GIT_TERMINAL_PROMPT: env.GIT_TERMINAL_PROMPT === '0' ? '0' : '1',
    GIT_PAGER: 'cat',
    PAGER: 'cat',
    NO_COLOR: '1',
  }
}
