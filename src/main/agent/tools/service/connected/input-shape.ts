/*
 * Condenses a tool's JSON schema to a line such as {id*: string, limit: any}. The schema is
 * untyped input, so argumentsOf turns missing or malformed members into empty ones, and inputShape
 * builds on that result.
 */
import { asObject } from '../../../../../shared/util/json.ts'

const SHAPE_MAX = 500
const KEY_MAX = 40
const ENUM_SHOWN = 10
const ENUM_VALUE_MAX = 24

/**
 * A lone string becomes a list of one, and values that are not strings drop out, so undefined
 * gives an empty list.
 */
const textsOf = (value: unknown): string[] => [value].flat().filter((each) => typeof each === 'string')

/** The members of an input schema that name its arguments. */
export function argumentsOf(schema: unknown) {
  const { properties, required } = asObject(schema) ?? {}
  return { properties: asObject(properties) ?? {}, required: textsOf(required) }
}

function typeOf(schema: unknown, depth = 0): string {
  const { enum: values, type, items } = asObject(schema) ?? {}
  if (Array.isArray(values) && values.length > 0) {
    const shown = values.slice(0, ENUM_SHOWN).map((value) => JSON.stringify(value).slice(0, ENUM_VALUE_MAX))
    return shown.join('|') + (values.length > ENUM_SHOWN ? '|…' : '')
  }
  const name = textsOf(type).join('|') || 'any'
  // Only the outer array shows its item type, so an array of arrays of strings reads array[] and
  // the recursion ends after one level.
  return name === 'array' && depth === 0 ? `${typeOf(items, 1)}[]` : name
}

/** A tool's arguments in one line, for the planner. Required ones come first and carry an asterisk. */
export function inputShape(schema: unknown, limit = SHAPE_MAX): string {
  const { properties, required } = argumentsOf(schema)
  const isRequired = (key: string) => Number(required.includes(key))
  let shape = ''
  // The sort is stable, so fields keep the schema's order within the required and the optional
  // group.
  for (const key of Object.keys(properties).sort((a, b) => isRequired(b) - isRequired(a))) {
    const field = `${key.slice(0, KEY_MAX)}${isRequired(key) ? '*' : ''}: ${typeOf(properties[key])}`
    const separator = shape ? ', ' : '{'
    if ((shape || '{').length + field.length + 4 > limit) return `${shape}${separator}…}`
    shape += separator + field
  }
  return shape && `${shape}}`
}
