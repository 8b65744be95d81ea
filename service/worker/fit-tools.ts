/** Describes the tools of connected services in the form that the model server accepts. */
import type Anthropic from '@anthropic-ai/sdk'
import { asObject, type JsonObject } from '../../src/shared/util/json.ts'

const FIELD_NAME = /^[a-zA-Z0-9_.-]{1,64}$/
/**
 * Shorter than the 64 characters that FIELD_NAME allows, which leaves four for a suffix such as
 * "_2" or "_999".
 */
const FIELD_NAME_MAX = 60
const UNIONS = ['anyOf', 'oneOf', 'allOf']
/** Their members are values, not schemas. */
const VALUES = ['default', 'enum', 'const', 'examples']

/** The names that the model is shown, and the fields that they stand for. */
type RealNames = Map<string, string>

const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : [])

/**
 * Follows a reference such as "#/$defs/Issue" into the given schema, where $defs wins over
 * definitions for the same name. A part without such a reference stands for itself. The list is
 * empty when nothing is found, so that flatMap drops the part.
 */
function resolved(part: unknown, { $defs, definitions }: JsonObject): JsonObject[] {
  const schema = asObject(part)
  const [, name] = /^#\/(?:\$defs|definitions)\/([^/]+)$/.exec(String(schema?.$ref)) ?? []
  const found = name ? asObject({ ...asObject(definitions), ...asObject($defs) }[name]) : schema
  return found ? [found] : []
}

/** Merges the alternatives at the top into one object. A field is required when each of them requires it. */
function foldTop(schema: JsonObject): JsonObject {
  const union = UNIONS.find((name) => schema[name] !== undefined)
  if (!union) return schema
  const { [union]: parts, ...rest } = schema
  const schemas = listOf(parts).flatMap((part) => resolved(part, schema).map(foldTop))
  // For each field its distinct forms, keyed by their JSON text. Two alternatives that both
  // describe `team` as a string leave one form, while a string and a number leave two, which
  // become an anyOf.
  const fields = new Map<string, Map<string, unknown>>()
  for (const { properties } of [rest, ...schemas])
    for (const [name, field] of Object.entries(asObject(properties) ?? {}))
      fields.set(name, (fields.get(name) ?? new Map()).set(JSON.stringify(field), field))
  // With allOf one part that requires the field is enough. Otherwise each part must: of ['id',
  // 'team'] and ['title', 'team'] only `team` stays required. An empty list of parts requires
  // nothing.
  const isRequired = (name: string) => {
    const inParts = schemas.map(({ required }) => listOf(required).includes(name))
    return union === 'allOf' ? inParts.includes(true) : inParts.length > 0 && !inParts.includes(false)
  }
  const properties = [...fields].map(([name, forms]) => {
    const [first, ...others] = forms.values()
    return [name, others.length > 0 ? { anyOf: [first, ...others] } : first]
  })
  // Folds again, because the rest may hold another of the UNIONS. Each pass takes one out, so this
  // ends.
  return foldTop({
    ...rest,
    properties: Object.fromEntries(properties),
    required: [...fields.keys()].filter((name) => listOf(rest.required).includes(name) || isRequired(name)),
  })
}

/**
 * Turns "DateSent<" into "DateSent_". When that is taken, as for "DateSent>" beside it, the next
 * free number follows: "DateSent__2". The caller adds the result to the taken names.
 */
function shownName(name: string, taken: ReadonlySet<string>): string {
  const plain = name.replace(/[^a-zA-Z0-9_.-]/g, '_').slice(0, FIELD_NAME_MAX) || '_'
  let shown = plain
  for (let count = 2; taken.has(shown); count++) shown = `${plain}_${count}`
  return shown
}

/**
 * Rebuilds a schema at every depth and notes each renamed field in realNames, which one tool's
 * whole schema shares.
 */
function fitSchema(value: unknown, realNames: RealNames): unknown {
  if (Array.isArray(value)) return value.map((each) => fitSchema(each, realNames))
  const schema = asObject(value)
  if (!schema) return value
  const { properties, items, additionalItems, ...rest } = schema
  const fitted: JsonObject = Object.fromEntries(
    Object.entries(rest).map(([key, member]) => [
      key,
      VALUES.includes(key) ? member : fitSchema(member, realNames),
    ]),
  )
  // A list of items describes a tuple. Its members move to prefixItems, and additionalItems, the
  // rule for what follows them, takes the place of items.
  if (Array.isArray(items)) fitted.prefixItems = fitSchema(items, realNames)
  const rule = Array.isArray(items) ? additionalItems : items
  if (rule !== undefined) fitted.items = fitSchema(rule, realNames)
  const fields = asObject(properties)
  if (!fields) return fitted

  // Starts with this object's own names and the names shown so far in the tool, since renameFields
  // goes back through one flat map that knows no depth.
  const taken = new Set([...Object.keys(fields), ...realNames.keys()])
  const renamed = new Map<unknown, string>()
  fitted.properties = Object.fromEntries(
    Object.entries(fields).map(([name, field]) => {
      const inner = fitSchema(field, realNames)
      if (FIELD_NAME.test(name)) return [name, inner]
      const shown = shownName(name, taken)
      taken.add(shown)
      renamed.set(name, shown)
      realNames.set(shown, name)
      // The real name leads the description, so that the model still learns what the field means
      // after its characters were replaced.
      const { description, ...more } = asObject(inner) ?? {}
      return [shown, { ...more, description: `"${name}"${description ? `: ${description}` : ''}` }]
    }),
  )
  // Must follow the renaming, or the list would require fields that properties no longer has.
  if (Array.isArray(schema.required))
    fitted.required = schema.required.map((name) => renamed.get(name) ?? name)
  return fitted
}

function renameFields(value: unknown, names: ReadonlyMap<string, string>): unknown {
  if (Array.isArray(value)) return value.map((each) => renameFields(each, names))
  const object = asObject(value)
  if (!object) return value
  return Object.fromEntries(
    Object.entries(object).map(([name, member]) => [names.get(name) ?? name, renameFields(member, names)]),
  )
}

type Blocks = Anthropic.ContentBlockParam[]

/** Returns the tools as the model may be shown them, and how their calls are worded for it and for the caller. */
export function fitTools(given: readonly Anthropic.Tool[]) {
  const realNames = new Map<string, RealNames>()
  const tools = given.map((tool): Anthropic.Tool => {
    const names: RealNames = new Map()
    // Folding comes first, so that the fields of the alternatives lie side by side when names are
    // given out.
    const schema = fitSchema(foldTop(tool.input_schema), names) as JsonObject
    if (names.size > 0) realNames.set(tool.name, names)
    return { ...tool, input_schema: { ...schema, type: 'object' } }
  })
  // The same pairs turned round, from real to shown, for calls that go back to the model in the
  // conversation.
  const shownNames = new Map(
    [...realNames].map(([tool, names]) => [tool, new Map([...names].map(([shown, real]) => [real, shown]))]),
  )
  const renameIn = (blocks: Blocks, byTool: ReadonlyMap<string, ReadonlyMap<string, string>>): Blocks =>
    blocks.map((block) => {
      // A tool without renamed fields has no entry, and its calls pass through untouched.
      const names = block.type === 'tool_use' && byTool.get(block.name)
      return names ? { ...block, input: renameFields(block.input, names) } : block
    })
  return {
    tools,
    forModel: (messages: readonly Anthropic.MessageParam[]): Anthropic.MessageParam[] =>
      messages.map((message) =>
        shownNames.size === 0 || message.role !== 'assistant' || typeof message.content === 'string'
          ? message
          : { ...message, content: renameIn(message.content, shownNames) },
      ),
    forCaller: (content: Blocks): Blocks => renameIn(content, realNames),
  }
}
