import type { SystemName } from '../../../platform/operating-system.ts'

export type Variables = Record<string, string | undefined>

const PASSED =
  'PATH HOME USER LOGNAME SHELL TMPDIR TMP TEMP LANG LC_ALL SystemRoot WINDIR ComSpec PATHEXT APPDATA LOCALAPPDATA XDG_CONFIG_HOME SSH_AUTH_SOCK NPM_CONFIG_USERCONFIG'.split(
    ' ',
  )
/** Only GitHub's own program gets the user's GitHub token. */
const GITHUB = ['GH_TOKEN', 'GITHUB_TOKEN', 'GH_HOST', 'GH_CONFIG_DIR']

const WITHOUT_A_USER = {
  CI: '1',
  GIT_TERMINAL_PROMPT: '0',
  GIT_PAGER: 'cat',
  PAGER: 'cat',
  GH_PROMPT_DISABLED: '1',
  GH_PAGER: 'cat',
  NO_COLOR: '1',
  FORCE_COLOR: '0',
  npm_config_yes: 'true',
  npm_config_progress: 'false',
  npm_config_audit: 'false',
  npm_config_fund: 'false',
}

/** The environment of a command that runs as a step of a task. `childPath` adds the folders of the user's tools. */
export function stepEnvironment(
  command: string,
  env: Variables,
  system: SystemName,
  childPath: (path?: string) => string,
): Variables {
  const names = command === 'gh' ? [...PASSED, ...GITHUB] : PASSED
  return {
    ...Object.fromEntries(names.flatMap((name) => (env[name] ? [[name, env[name]]] : []))),
    ...(system === 'darwin' && { PATH: childPath(env.PATH) }),
    ...WITHOUT_A_USER,
  }
}
