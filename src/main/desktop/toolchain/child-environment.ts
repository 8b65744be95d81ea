import type { Variables } from './login-path.ts'

/** Without HTTP_PROXY, by which a request to a local server would go to the proxy. */
const CARRIED =
  'HOME USER LOGNAME SHELL TMPDIR TMP TEMP LANG LC_ALL SSH_AUTH_SOCK HTTPS_PROXY https_proxy NO_PROXY no_proxy SystemRoot WINDIR ComSpec PATHEXT APPDATA LOCALAPPDATA'.split(
    ' ',
  )

const NO_PROMPTS = {
  'commit.gpgsign': 'false',
  'tag.gpgsign': 'false',
  'push.gpgsign': 'false',
  'rebase.gpgsign': 'false',
  'core.pager': 'cat',
  'core.editor': 'true',
  'sequence.editor': 'true',
  'credential.interactive': 'never',
}

/** Keeps git from opening an editor, a pager or a prompt. `overrides` are further settings. */
export function workerGitEnvironment(overrides: Record<string, string> = {}): Variables {
  const settings = Object.entries({ ...NO_PROMPTS, ...overrides })
  return {
    GIT_CONFIG_COUNT: String(settings.length),
    GIT_EDITOR: 'true',
    GIT_SEQUENCE_EDITOR: 'true',
    GIT_ASKPASS: '',
    SSH_ASKPASS: '',
    GPG_TTY: '',
    GIT_TERMINAL_PROMPT: '0',
    GIT_PAGER: 'cat',
    ...Object.fromEntries(
      settings.flatMap(([key, value], index) => [
        [`GIT_CONFIG_KEY_${index}`, key],
        [`GIT_CONFIG_VALUE_${index}`, value],
      ]),
    ),
  }
}

/** The environment of a child that runs without the user. None of Jarn's own settings or keys reach it. */
export const childEnvironment = (env: Variables, path: string): Variables => ({
  ...Object.fromEntries(CARRIED.flatMap((name) => (env[name] ? [[name, env[name]]] : []))),
  PATH: path,
  // Otherwise, "git status" starts a program that a project's settings name, and its hook for a refreshed index.
  ...workerGitEnvironment({ 'core.fsmonitor': 'false' }),
  GIT_OPTIONAL_LOCKS: '0',
  PAGER: 'cat',
  NO_COLOR: '1',
})
