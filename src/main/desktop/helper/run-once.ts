import type { OperatingSystem } from '../../../platform/operating-system.ts'
import { type AxCliResult, type AxRunOptions, HelperRunError } from './run-result.ts'

const DEFAULT_TIMEOUT_MS = 10_000

/** Runs the helper for one command. */
export async function runHelperProcess(
  os: Pick<OperatingSystem, 'run'>,
  helperPath: string,
  args: readonly string[],
  { timeout = DEFAULT_TIMEOUT_MS, maxBuffer, signal, allowed, input }: AxRunOptions & { input?: string } = {},
): Promise<AxCliResult> {
  if (signal?.aborted) throw new HelperRunError('aborted', { code: 'ABORT_ERR' })
  if (allowed && !allowed()) {
    const stdout = '{"ok":false,"error":"input-unavailable"}'
    throw new HelperRunError('input-unavailable', { code: 1, stdout })
  }
  const {
    code,
    signal: endedBy,
    stdout,
    stderr,
  } = await os
    .run(helperPath, args, {
      timeoutMs: timeout,
      ...(maxBuffer ? { maxBytes: maxBuffer } : {}),
      ...(input === undefined ? {} : { input }),
      ...(signal ? { signal } : {}),
    })
    .catch((error: NodeJS.ErrnoException) => {
      const killed = error.code === 'ETIMEDOUT'
      const facts = killed ? { killed, signal: 'SIGKILL' } : error.code ? { code: error.code } : {}
      throw new HelperRunError(error.message, facts)
    })
  if (code !== 0) {
    const facts = { ...(code === null ? {} : { code }), signal: endedBy, stdout, stderr }
    throw new HelperRunError(`Command failed: ${helperPath} ${args[0]}`, facts)
  }
  return { stdout, stderr }
}
