import type { ListRead } from '../../../../shared/connectors/catalog-entry.ts'
import { asObject, type JsonObject, textOr } from '../../../../shared/util/json.ts'
import { listOf } from '../../../../shared/util/present.ts'

/** The arguments that a tool's input schema describes. */
export const propertiesOf = (schema: unknown): JsonObject | null => asObject(asObject(schema)?.properties)

/** Whether a property of a schema accepts this text. */
export function takesString(property: unknown, value: string): boolean {
  const { enum: choices, const: only, anyOf, oneOf, type } = asObject(property) ?? {}
  if (Array.isArray(choices)) return choices.includes(value)
  if (typeof only === 'string') return only === value
  const branches = [anyOf, oneOf].find(Array.isArray)
  if (branches) return branches.some((branch) => asObject(branch) !== null && takesString(branch, value))
  return type === undefined || type === 'string' || (Array.isArray(type) && type.includes('string'))
}

/** The number of rows to ask for, within the property's maximum. Undefined when the property takes no number. */
export function rowCount(property: unknown, wanted: number | undefined): number | undefined {
  const object = asObject(property)
  if (wanted === undefined || !object || ![undefined, 'number', 'integer'].includes(object.type as string))
    return undefined
  const { maximum } = object
  return Math.max(1, typeof maximum === 'number' ? Math.min(wanted, maximum) : wanted)
}

/** Whether every required argument is given. */
export const hasRequired = (schema: unknown, args: JsonObject): boolean =>
  listOf(asObject(schema)?.required).every((name) => Object.hasOwn(args, textOr(name, '')))

/** Returns undefined when the tool can't be asked for the list. */
export function directListArgs(recipe: ListRead, schema: unknown, mine: boolean): JsonObject | undefined {
  const properties = propertiesOf(schema)
  if (!properties) return undefined
  const args: JsonObject = {}
  const limit = rowCount(properties.limit, recipe.pageSize)
  if (limit !== undefined) args.limit = limit
  if (mine) {
    const own = recipe.mine && Object.entries(recipe.mine)
    if (!own?.every(([name, value]) => name in properties && takesString(properties[name], value)))
      return undefined
    Object.assign(args, recipe.mine)
  }
  return hasRequired(schema, args) ? args : undefined
}
