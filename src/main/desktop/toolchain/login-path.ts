import { isAbsolute } from 'node:path'
import { foldersOf } from './find-tool.ts'

/** Start-up files may print anything, so the PATH stands between two of these. */
const MARK = '__JARN_PATH__'
const TIMEOUT_MS = 4000

export type Variables = Record<string, string | undefined>

/** Resolves to the program's output. Rejects when it can't start, fails or times out. */
export type ProbeRunner = (
  program: string,
  args: string[],
  timeoutMs: number,
  env: Variables,
) => Promise<string>

function argumentsFor(shell: string): string[] {
  if (shell.endsWith('/fish')) return ['-l', '-c', `printf '${MARK}%s${MARK}' (string join : $PATH)`]
  if (shell.endsWith('/nu')) return ['-l', '-c', `print ('${MARK}' + ($env.PATH | str join ':') + '${MARK}')`]
  return ['-lc', `printf '${MARK}%s${MARK}' "$PATH"`]
}

/** The PATH that the user's terminal has; undefined when the login shell does not tell it. */
export async function loginShellPath(
  run: ProbeRunner,
  home: string,
  env: Variables,
): Promise<string[] | undefined> {
  const shell = env.SHELL || '/bin/zsh'
  if (!isAbsolute(shell)) return undefined
  const output = await run(shell, argumentsFor(shell), TIMEOUT_MS, {
    HOME: home,
    USER: env.USER,
    LOGNAME: env.LOGNAME,
    SHELL: shell,
    TERM: 'dumb',
    PATH: '/usr/bin:/bin:/usr/sbin:/sbin',
  }).catch(() => '')
  const [, path = '', after] = output.split(MARK)
  const folders = after === undefined ? [] : foldersOf(path, 'darwin')
  return folders.length > 0 ? folders : undefined
}
