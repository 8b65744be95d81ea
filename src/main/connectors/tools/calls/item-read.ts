/*
 * Finds a tool that can read the item a change is about, and builds its input from the change's
 * own arguments. Candidates are picked by the words of their names, then the first one whose
 * required input can be filled is returned. Nothing is called here; the caller gets the tool and
 * the input, or undefined.
 */
import { callWrites } from '../../../../shared/safety/writes-data.ts'
import { asObject, type JsonObject } from '../../../../shared/util/json.ts'
import { listOf } from '../../../../shared/util/present.ts'
import { wordSet } from '../../../../shared/util/words.ts'
import { nameWords } from '../../../safety/gate/services/argument-keys.ts'
import type { ConnectorTool } from '../../contract/tool.ts'
import { leaves } from '../../ledger/intent/input-leaves.ts'
import { isItemId } from '../../ledger/intent/write-intent.ts'

const READ_VERBS = wordSet('get read retrieve fetch show view')

/** The input of a read, taken from that of a change. Undefined when something is missing. */
function inputFrom(
  { inputSchema }: ConnectorTool,
  args: JsonObject,
  ids: readonly string[],
): JsonObject | undefined {
  const properties = asObject(inputSchema.properties) ?? {}
  const required = listOf(inputSchema.required).map(String)
  const input: JsonObject = {}
  // Required keys and item ids may overlap, so a set visits each key once. An id that the read's
  // schema does not know is skipped, unless it is required.
  for (const key of new Set([...required, ...ids])) {
    const options = listOf(asObject(properties[key])?.enum)
    const fits = options.length === 0 || options.includes(args[key])
    // A value outside the allowed options belongs to the change, such as method "add" where the
    // read takes "get" or "get_comments". Then "get" is used if it is offered, and otherwise the
    // key counts as missing.
    const value = fits ? args[key] : options.find((option) => option === 'get')
    if (key in properties && value !== undefined) input[key] = value
    else if (required.includes(key)) return undefined
  }
  // Without an id in its input the read would not be tied to the item, even if its required keys
  // were all filled.
  return ids.some((key) => key in input) ? input : undefined
}

/** The read that returns the item of a change, such as "get_issue" with its number for "add_issue_comment". */
export function itemReadFor(
  change: ConnectorTool,
  args: JsonObject,
  tools: readonly ConnectorTool[],
): { tool: ConnectorTool; input: JsonObject } | undefined {
  const ids = leaves(args)
    .filter(isItemId)
    .map(({ key }) => key)
  const named = nameWords(change.mcpName)
  const readsItem = (tool: ConnectorTool) => {
    const words = nameWords(tool.mcpName)
    const nouns = words.filter((word) => !READ_VERBS.has(word))
    // The name needs at least one read verb and one other word, and all its other words must occur
    // in the change's name. "get_issue" fits "add_issue_comment", but "get_issue_labels" does not.
    const isOfItem =
      nouns.length > 0 && nouns.length < words.length && nouns.every((noun) => named.includes(noun))
    return tool.connectionId === change.connectionId && !callWrites(tool, {}) && isOfItem
  }
  // The order of the tools decides between several matches. A change without an item id skips the
  // search.
  for (const tool of ids.length > 0 ? tools.filter(readsItem) : []) {
    const input = inputFrom(tool, args, ids)
    if (input) return { tool, input }
  }
  return undefined
}
