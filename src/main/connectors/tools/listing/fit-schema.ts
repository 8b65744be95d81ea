import { isPlainObject, type JsonObject } from '../../../../shared/util/json.ts'

export const MAX_SCHEMA_CHARS = 20_000
/** In the order in which they are given up. */
const PROSE_KEYS = ['description', 'examples', 'title', '$comment']
/** The keys of these hold the names of fields and definitions. */
const NAMED_SCHEMAS = ['properties', 'patternProperties', '$defs', 'definitions']

function withoutProse(node: unknown, dropped: readonly string[], holdsNames = false): unknown {
  if (Array.isArray(node)) return node.map((each) => withoutProse(each, dropped))
  if (!isPlainObject(node)) return node
  const isProse = (key: string, value: unknown) =>
    !holdsNames && dropped.includes(key) && (typeof value === 'string' || key === 'examples')
  return Object.fromEntries(
    Object.entries(node)
      .filter(([key, value]) => !isProse(key, value))
      .map(([key, value]) => [key, withoutProse(value, dropped, !holdsNames && NAMED_SCHEMAS.includes(key))]),
  )
}

/** Drops the explanations of a schema until it is short enough for a model. Returns undefined when it never is. */
export function fitSchema(schema: JsonObject): JsonObject | undefined {
  for (let count = 0; count <= PROSE_KEYS.length; count++) {
    const fitted = count === 0 ? schema : (withoutProse(schema, PROSE_KEYS.slice(0, count)) as JsonObject)
    if (JSON.stringify(fitted).length <= MAX_SCHEMA_CHARS) return fitted
  }
  return undefined
}
