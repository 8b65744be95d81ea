import { join } from 'node:path'
import { COMMAND_OUTPUT_LIMIT } from '../../../desktop/toolchain/output/bound-output.ts'
import { readRegularFileSync } from '../../../desktop/toolchain/read-regular-file.ts'
import { summarizeJsonOutput } from '../../../projects/files/json-summary.ts'
import { isInside } from '../../is-inside.ts'

const JSON_MAX_BYTES = 8_000_000
const CUT = /\n\[\.\.\. \d+ characters truncated; complete output in (.+) \.\.\.\]\n/

/** One line for each entry, where the middle of a long JSON output was left out. Any other output stays as it is. */
export function withJsonSummary(output: string, taskFolder: string): string {
  const path = /^\s*[[{]/.test(output) && CUT.exec(output)?.[1]
  // The program may have printed such a line itself.
  if (!path || !isInside(join(taskFolder, 'logs'), path)) return output
  const summary = summarizeJsonOutput(readRegularFileSync(path, JSON_MAX_BYTES) ?? '', COMMAND_OUTPUT_LIMIT)
  return summary ?? output
}
