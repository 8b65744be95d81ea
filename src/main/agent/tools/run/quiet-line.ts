import type { ChildProcess } from 'node:child_process'
import type { OperatingSystem } from '../../../../platform/operating-system.ts'
import { cutCharsSafe } from '../../../../shared/util/cut-text.ts'

export const OUT_CAP = 16_000
export const QUIET_TIMEOUT_MS = 15_000
/** The shells whose syntax the policy reads. In fish or tcsh, a quote can end elsewhere than it was judged to. */
const JUDGED_SHELL = /\/(?:ba|z)?sh$/

export interface QuietLineResult {
  /** Both outputs, in the order of arrival. */
  out: string
  /** Null when the shell did not start or was killed. */
  code: number | null
  timedOut: boolean
}

interface QuietLineOptions {
  spawn: OperatingSystem['spawn']
  /** Its PATH is the user's, and its SHELL runs the line if that is sh, bash or zsh. */
  env: Record<string, string | undefined>
  timeoutMs?: number
}

function killGroup(child: ChildProcess): void {
  const { pid } = child
  if (!pid) {
    child.once('spawn', () => killGroup(child))
    return
  }
  try {
    process.kill(-pid, 'SIGKILL')
  } catch {
    child.kill('SIGKILL')
  }
}

/** Runs one line in the user's login shell, without a window. Never rejects. The caller has judged the line. */
export function runQuietLine(
  folder: string,
  line: string,
  signal: AbortSignal,
  { spawn, env, timeoutMs = QUIET_TIMEOUT_MS }: QuietLineOptions,
): Promise<QuietLineResult> {
  const result: QuietLineResult = { out: '', code: null, timedOut: false }
  if (signal.aborted) return Promise.resolve(result)
  return new Promise<QuietLineResult>((resolve) => {
    const child = spawn(env.SHELL && JUDGED_SHELL.test(env.SHELL) ? env.SHELL : '/bin/zsh', ['-lc', line], {
      cwd: folder,
      env: { ...env, TERM: 'dumb', CI: '1', NO_COLOR: '1' },
      stdio: ['ignore', 'pipe', 'pipe'],
      detached: true,
    })
    function kill(): void {
      killGroup(child)
      // A process that left the group would keep the pipes open, and "close" would never come.
      for (const output of [child.stdout, child.stderr]) output?.destroy()
    }
    const timer = setTimeout(() => {
      result.timedOut = true
      kill()
    }, timeoutMs)
    function settle(code: number | null): void {
      clearTimeout(timer)
      signal.removeEventListener('abort', kill)
      resolve({ ...result, out: cutCharsSafe(result.out, OUT_CAP), code })
    }
    signal.addEventListener('abort', kill)
    for (const output of [child.stdout, child.stderr])
      output?.setEncoding('utf8').on('data', (text: string) => {
        if (result.out.length < OUT_CAP) result.out += text
      })
    child.once('error', () => settle(null))
    child.once('close', settle)
  }).catch(() => result)
}
