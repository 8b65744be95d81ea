/*
 * Runs one program through the platform and folds every result into joined output with an exit
 * code, or null. The thrown cases pass through the same `joined`, so output printed before a
 * failure is kept.
 */
import type { OperatingSystem } from '../../../../platform/operating-system.ts'
import { textOr } from '../../../../shared/util/json.ts'
import type { Toolchain } from '../../../desktop/toolchain/toolchain.ts'
import type { RunDeps } from '../../tools/run/deps.ts'

const OUTPUT_MAX_BYTES = 256_000

export type ExecOut = RunDeps['execOut']

/**
 * Blank outputs are dropped, so 'a' and '' give 'a' without a stray newline.
 */
const joined = (...outputs: unknown[]) =>
  outputs
    .map((output) => textOr(output, ''))
    .filter((output) => output.trim())
    .join('\n')

/** Runs a program without a shell and without Jarn's own settings. Never rejects. */
export function createExecOut(
  os: Pick<OperatingSystem, 'run'>,
  toolchain: Pick<Toolchain, 'backgroundEnvironment'>,
): ExecOut {
  return async (file, args, timeoutMs, options) => {
    try {
      const { code, stdout, stderr } = await os.run(file, args, {
        ...options,
        timeoutMs,
        maxBytes: OUTPUT_MAX_BYTES,
        environment: { ...toolchain.backgroundEnvironment(), ...options?.environment },
        cleanEnvironment: true,
      })
      // A run that reports no exit code counts as failed.
      return { out: joined(stdout, stderr), code: code ?? 1 }
    } catch (error) {
      const { code, stdout, stderr, message } = error as Error & Record<string, unknown>
      // Null means that the program could not be started at all, unlike a failure with code 1.
      if (code === 'ENOENT') return null
      // Rounds to whole seconds: 500 ms is 0.5, shown as 1s.
      const why = code === 'ETIMEDOUT' ? `(stopped after ${Math.round(timeoutMs / 1000)}s)` : message
      return { out: joined(stdout, stderr, why), code: 1 }
    }
  }
}
