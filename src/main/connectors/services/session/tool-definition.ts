import type { JsonObject } from '../../../../shared/util/json.ts'
import type { ListedTool } from '../../contract/session.ts'

interface ToolWords {
  title: string
  description: string
  /** The JSON schemas of the arguments. */
  properties?: JsonObject
  required?: string[]
}

const define = (name: string, readOnlyHint: boolean, words: ToolWords): ListedTool => {
  const { title, description, properties = {}, required } = words
  return {
    name,
    description,
    inputSchema: {
      type: 'object',
      properties,
      ...(required && { required }),
      additionalProperties: false,
    },
    annotations: { title, readOnlyHint, destructiveHint: false },
  }
}

export const readTool = (name: string, words: ToolWords): ListedTool => define(name, true, words)
/** A tool that changes something, so the user is asked before each call. */
export const writeTool = (name: string, words: ToolWords): ListedTool => define(name, false, words)

export const textProperty = (description: string) => ({ type: 'string', description })
