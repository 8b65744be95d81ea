import { callWrites, writesData } from '../../../../shared/safety/writes-data.ts'
import { isPlainObject, type JsonObject } from '../../../../shared/util/json.ts'
import type { ConnectorTool } from '../../contract/tool.ts'

export type BenchRefusal =
  'bad_args' | 'not_listed' | 'wrong_service' | 'side_effect' | 'write_tool' | 'write_call' | 'held'

const MAX_ARGS_CHARS = 20_000
/** Reads that run what they are given or leave a file behind, by the server's own names. */
const SIDE_EFFECT_READS = new Set(['execute_sql', 'execute-sql', 'run_sql', 'export-design'])

function isTooLong(args: JsonObject): boolean {
  try {
    return JSON.stringify(args).length > MAX_ARGS_CHARS
  } catch {
    return true
  }
}

/** Returns why a call may not be made without the user, or undefined for a plain read that the model may make too. */
export function benchReadRefusal(
  tool: ConnectorTool | undefined,
  service: string,
  args: unknown,
  exposed: boolean,
): BenchRefusal | undefined {
  if (!isPlainObject(args) || isTooLong(args)) return 'bad_args'
  if (!tool) return 'not_listed'
  if (tool.service !== service) return 'wrong_service'
  if (SIDE_EFFECT_READS.has(tool.mcpName)) return 'side_effect'
  if (writesData(tool)) return 'write_tool'
  if (callWrites(tool, args)) return 'write_call'
  return exposed ? undefined : 'held'
}
