import type { OperatingSystem, ToolOptions } from '../../../platform/operating-system.ts'
import type { Toolchain } from '../../desktop/toolchain/toolchain.ts'

const OUTPUT_MAX_BYTES = 4_000_000

/** Resolves to the tool's output, or to null when it is missing or fails. */
export type RunTool = (tool: string, args: readonly string[], options: ToolOptions) => Promise<string | null>

/** Runs one of the user's developer tools as their terminal would find it, without a shell. */
export function createRunTool(os: Pick<OperatingSystem, 'run'>, toolchain: Toolchain): RunTool {
  return async (tool, args, options) => {
    try {
      await toolchain.primeLoginPath()
      const { code, stdout } = await os.run(toolchain.resolveExecutable(tool), args, {
        ...options,
        maxBytes: OUTPUT_MAX_BYTES,
        environment: { ...toolchain.backgroundEnvironment(), ...options.environment },
        cleanEnvironment: true,
      })
      return code === 0 ? stdout : null
    } catch {
      return null
    }
  }
}
