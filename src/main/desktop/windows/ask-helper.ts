import type { OperatingSystem } from '../../../platform/operating-system.ts'
import type { CommandLine } from '../../../shared/desktop/helper/commands.ts'
import { asObject, type JsonObject, parseJson } from '../../../shared/util/json.ts'
import { HelperRunError, type RunHelper } from '../helper/run-result.ts'

interface AskHelperDeps {
  os: Pick<OperatingSystem, 'name'>
  runHelper: RunHelper
  runHelperOnce: RunHelper
}

/** Returns the helper's reply, including a refusal; null when there is none. */
export type AskHelper = (command: CommandLine, timeoutMs: number) => Promise<JsonObject | null>

export function createAskHelper({ os, runHelper, runHelperOnce }: AskHelperDeps): AskHelper {
  return async (command, timeoutMs) => {
    const words = (command as readonly (string | undefined)[]).filter((word) => word !== undefined)
    const options = { timeout: timeoutMs }
    try {
      const { stdout } = await runHelper(words, options).catch((error) => {
        // The macOS daemon is lost or busy. Retrying is safe, because moving or raising a window twice is
        // harmless.
        if (os.name === 'darwin' && error instanceof HelperRunError && error.reason)
          return runHelperOnce(words, options)
        throw error
      })
      return asObject(parseJson(stdout))
    } catch {
      return null
    }
  }
}
