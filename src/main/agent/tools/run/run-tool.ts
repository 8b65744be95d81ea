import { maskScreenSecrets } from '../../../../shared/redaction/scrub/screen.ts'
import { cutCharsSafe } from '../../../../shared/util/cut-text.ts'
import { MissingToolError } from '../../../desktop/toolchain/install-hint.ts'
import type { LoopTool } from '../../loop/tool-contract.ts'
import { free } from '../search/free-tool.ts'
import type { RunDeps } from './deps.ts'
import { fixedRead } from './fixed-reads.ts'
import { OUT_CAP } from './quiet-line.ts'
import { shellRead } from './shell-read.ts'

/** Leaves room for the notes that follow a shell's capped output. */
const OUT_MAX = OUT_CAP + 100

/** Runs one command that only reads. It never asks the user: what the policy does not allow is not run. */
export function runTool(deps: RunDeps): LoopTool {
  return free(async (context) => {
    const line = context.step.text?.trim() || context.step.target?.trim()
    if (!line) return { ok: false, error: 'no_text', out: 'run needs a command line in text' }
    try {
      const receipt = (await fixedRead(deps, line, context)) ?? (await shellRead(deps, line, context))
      if (context.signal.aborted) return { ok: false, error: 'cancelled' }
      return { ...receipt, out: cutCharsSafe(maskScreenSecrets(receipt.out ?? ''), OUT_MAX) }
    } catch (error) {
      if (error instanceof MissingToolError) return { ok: false, error: 'missing_tool', out: error.message }
      throw error
    }
  })
}
