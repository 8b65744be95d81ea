import { HelperRunError, type RunHelper } from '../helper/run-result.ts'

interface HelperReadsDeps {
  /** Uses the persistent helper where it supports the command, else a one-shot process. */
  runHelper: RunHelper
  /** The user's switch for reading and operating apps. */
  axControlAllowed(): boolean
}

/** Returns the helper's output. Rejects when the helper could not be run. */
export type ReadHelper = (
  args: readonly string[],
  options: { timeout: number; maxBuffer?: number },
) => Promise<string>

/** Asks the native helper what is on the screen, while the user allows that. */
export function createReadHelper({ runHelper, axControlAllowed: allowed }: HelperReadsDeps): ReadHelper {
  return async (args, options) => {
    if (!allowed()) throw new Error('input-unavailable')
    return (await runHelper(args, { ...options, allowed })).stdout
  }
}

export const isHelperMissing = (error: unknown) => error instanceof HelperRunError && error.code === 'ENOENT'

/** How a run of the helper ended, for an error report. */
interface HelperExitFacts extends Record<string, unknown> {
  subcommand: string
  /** The exit status, or the error code when it didn't start. */
  code: string
  signal: string
  /** It timed out, as opposed to exiting by itself. */
  killed: boolean
  elapsedMs: number
}

export function axExitFacts(
  error: unknown,
  subcommand: string,
  elapsedMs: number,
  extra: Record<string, unknown> = {},
): HelperExitFacts {
  const { code, signal, killed } = (error ?? {}) as Partial<HelperRunError>
  return {
    subcommand,
    code: typeof code === 'number' || typeof code === 'string' ? String(code) : 'none',
    signal: signal || 'none',
    killed: killed === true,
    elapsedMs,
    ...extra,
  }
}
