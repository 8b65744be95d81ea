import type { JsonObject } from '../../../../shared/util/json.ts'
import type { ListedTool } from '../../contract/session.ts'

const DATE =
  'ISO 8601 date or date-time, e.g. 2026-09-24 or 2026-09-24T15:00. Without an offset it is local time.'

export const text = (description?: string) => ({ type: 'string', ...(description && { description }) })
export const date = { type: 'string', description: DATE }
export const flag = (description: string) => ({ type: 'boolean', description })
export const limit = (maximum: number) => ({ type: 'integer', minimum: 1, maximum })
export const choice = (...values: string[]) => ({ type: 'string', enum: values })

/** A property whose name ends in "!" is required. */
function tool(name: string, description: string, properties: JsonObject, reads: boolean): ListedTool {
  const plain = (key: string) => key.replace(/!$/, '')
  return {
    ...{ name, description },
    inputSchema: {
      type: 'object',
      properties: Object.fromEntries(Object.entries(properties).map(([key, value]) => [plain(key), value])),
      required: Object.keys(properties).flatMap((key) => (key.endsWith('!') ? plain(key) : [])),
      additionalProperties: false,
    },
    annotations: { readOnlyHint: reads, destructiveHint: false },
  }
}

export const reads = (name: string, description: string, properties: JsonObject = {}) =>
  tool(name, description, properties, true)
export const creates = (name: string, description: string, properties: JsonObject) =>
  tool(name, description, properties, false)
