/*
 * Provides the short notation for tool lists: small functions that build JSON Schema properties,
 * and `reads` and `creates`, which turn a name, a description and such properties into a listed
 * tool.
 */
import type { JsonObject } from '../../../../shared/util/json.ts'
import { capitalised } from '../../../../shared/util/words.ts'
import type { ListedTool } from '../../contract/session.ts'
import { readTool, writeTool } from '../../services/session/tool-definition.ts'

const DATE =
  'ISO 8601 date or date-time, e.g. 2026-09-24 or 2026-09-24T15:00. Without an offset it is local time.'

/**
 * Without a description the key is left out, not set to undefined.
 */
export const text = (description?: string) => ({ type: 'string', ...(description && { description }) })
export const date = { type: 'string', description: DATE }
export const flag = (description: string) => ({ type: 'boolean', description })
export const limit = (maximum: number) => ({ type: 'integer', minimum: 1, maximum })
export const choice = (...values: string[]) => ({ type: 'string', enum: values })

/** Defines tools in short form: a property whose name ends in "!" is required. */
const inShort =
  (define: typeof readTool) =>
  (name: string, description: string, given: JsonObject = {}): ListedTool => {
    // Takes the mark off again: "query!" becomes the property "query" and puts "query" among the
    // required ones.
    const plain = (key: string) => key.replace(/!$/, '')
    // Drops the source before the first underscore, so "calendar_list_events" is titled from "list
    // events".
    const [, ...action] = name.split('_')
    return define(name, {
      description,
      title: capitalised(action.join(' ')),
      properties: Object.fromEntries(Object.entries(given).map(([key, value]) => [plain(key), value])),
      required: Object.keys(given).flatMap((key) => (key.endsWith('!') ? plain(key) : [])),
    })
  }

export const reads = inShort(readTool)
export const creates = inShort(writeTool)
