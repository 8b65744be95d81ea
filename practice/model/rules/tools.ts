/** What a server refuses in the description of a tool. */
import { asObject } from '../../../src/shared/util/json.ts'
import type { MessagesBody } from '../request.ts'

type Tool = MessagesBody['tools'][number]

const NAME = /^[a-zA-Z0-9_-]{1,64}$/
const FIELD_NAME = /^[a-zA-Z0-9_.-]{1,64}$/
const TOOLSET = 'computer_toolset_20260801'
const TOOLSET_MEMBERS = ['type', 'configs', 'cache_control', 'allowed_callers']

/**
 * Walks every value below a schema, whatever its key, and returns the first fault. Anything that
 * is neither a list nor an object ends the walk.
 */
function schemaFault(value: unknown): string | undefined {
  if (Array.isArray(value)) return value.map(schemaFault).find(Boolean)
  const schema = asObject(value)
  if (!schema) return undefined
  if (Array.isArray(schema.items)) return 'JSON schema is invalid: `items` must be a schema'
  const properties = asObject(schema.properties) ?? {}
  const field = Object.keys(properties).find((name) => !FIELD_NAME.test(name))
  if (field !== undefined) return `property keys should match pattern '${FIELD_NAME.source}': ${field}`
  // The values under these four keywords are data. An example with a list called "items" would
  // otherwise be refused as a schema.
  const { default: _default, enum: _enum, const: _const, examples: _examples, ...rest } = schema
  // Replacing the map of properties by its values keeps field names from being read as keywords: a
  // field called "default" is still checked instead of being dropped above.
  return Object.values({ ...rest, properties: Object.values(properties) })
    .map(schemaFault)
    .find(Boolean)
}

function toolFault({ type = 'custom', name, input_schema, ...more }: Tool): string | undefined {
  if (type === TOOLSET) {
    // The name was taken out of the other members by the destructuring, so it is put back here to
    // be refused as an extra.
    const extra = [...Object.keys(more), ...(name ? ['name'] : [])].find(
      (member) => !TOOLSET_MEMBERS.includes(member),
    )
    return extra && `${extra}: Extra inputs are not permitted`
  }
  if (type !== 'custom') return `there is no tool type "${type}"`
  if (!NAME.test(name ?? '')) return `name: String should match pattern '${NAME.source}'`
  const schema = asObject(input_schema)
  if (schema?.type !== 'object') return 'input_schema.type: Input should be "object"'
  if (['oneOf', 'allOf', 'anyOf'].some((word) => schema[word]))
    return 'input_schema: input_schema does not support oneOf, allOf, or anyOf at the top level'
  const fault = schemaFault(schema)
  return fault && `input_schema: ${fault}`
}

export function toolsFault({ tools }: MessagesBody): string | undefined {
  // The toolset takes the name "computer", so a custom tool of that name clashes with it.
  const names = tools.map(({ type = '', name }) => (type === TOOLSET ? 'computer' : name))
  // Two tools without a name give undefined here, which passes as no duplicate; toolFault then
  // refuses the first of them for its name.
  const twice = names.find((name, index) => names.indexOf(name) !== index)
  if (twice) return 'tools: Tool names must be unique.'
  for (const [index, tool] of tools.entries()) {
    const fault = toolFault(tool)
    if (fault) return `tools.${index}.custom.${fault}`
  }
  return undefined
}
