/** What a server refuses in the schema of a structured reply. */
import { asObject, type JsonObject } from '../../../src/shared/util/json.ts'

const MAX_OPTIONAL = 24
const MAX_UNIONS = 16
const REFUSED_WORDS = [
  ...['oneOf', 'not', 'minimum', 'maximum', 'exclusiveMinimum', 'exclusiveMaximum', 'multipleOf'],
  ...['minLength', 'maxLength', 'maxItems', 'uniqueItems', 'contains', 'prefixItems', 'nullable'],
]

/** Returns the schema and every schema inside it. */
function schemasIn(schema: JsonObject): JsonObject[] {
  // Only the values of "properties" and "$defs" count as schemas, so a field that happens to be
  // called "minimum" isn't taken for the keyword.
  const { properties, items, anyOf, allOf, $defs } = schema
  const inner = [
    ...Object.values(asObject(properties) ?? {}),
    ...Object.values(asObject($defs) ?? {}),
    ...[items, anyOf, allOf].flat(),
  ]
  // A "$ref" is not followed, which is why a definition that refers to itself doesn't make this
  // recurse forever.
  return [schema, ...inner.flatMap((each) => (asObject(each) ? schemasIn(asObject(each)!) : []))]
}

function faultOf(schema: JsonObject): string | undefined {
  // Presence is what counts, not truth: "minimum": 0 and "uniqueItems": false are refused too.
  const word = REFUSED_WORDS.find((name) => schema[name] !== undefined)
  if (word) return `"${word}" is not supported`
  if (schema.anyOf && schema.type) return '"anyOf" is not supported beside "type"'
  if (Number(schema.minItems ?? 0) > 1) return '"minItems" must be 0 or 1'
  if (typeof schema.$ref === 'string' && !schema.$ref.startsWith('#/')) return 'external "$ref"'
  // Leaving the member out is refused just like true.
  if (schema.type === 'object' && schema.additionalProperties !== false)
    return 'for "object" type, "additionalProperties" must be false'
  return undefined
}

/**
 * Faults of single schemas come first, outer before inner; the two totals span the whole tree.
 */
export function outputSchemaFault(schema: JsonObject): string | undefined {
  const schemas = schemasIn(schema)
  const fault = schemas.map(faultOf).find(Boolean)
  if (fault) return `output_config.format.schema: ${fault}`
  // With properties a, b and c and required ["a"], a schema adds 2. Without a "required" list all
  // its properties are optional.
  const optional = schemas.reduce((sum, { properties, required }) => {
    const names = Object.keys(asObject(properties) ?? {})
    return sum + names.filter((name) => !(Array.isArray(required) && required.includes(name))).length
  }, 0)
  if (optional > MAX_OPTIONAL)
    return `output_config.format.schema: more than ${MAX_OPTIONAL} optional members`
  // A list of types, such as ["string", "null"], is a union as much as "anyOf" is.
  const unions = schemas.filter(({ anyOf, type }) => anyOf || Array.isArray(type)).length
  return unions > MAX_UNIONS ? `output_config.format.schema: more than ${MAX_UNIONS} unions` : undefined
}
