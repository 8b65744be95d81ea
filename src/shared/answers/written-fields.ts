// The records of an answer name alike fields differently, so models often use the names of another record.

import { asObject, type JsonObject } from '../util/json.ts'

const MAIN_TEXT = ['label', 'title', 'name', 'text', 'event', 'day', 'city', 'term', 'key', 'step']
const SAME_MEANING = [
  MAIN_TEXT,
  ['sub', 'detail', 'meta', 'description', 'subtitle', 'note'],
  ['time', 'date', 'year', 'when', 'start', 'day'],
  ['value', 'amount', 'count', 'percent'],
  ['done', 'checked', 'completed'],
  ['domain', 'url'],
  ['from', 'source'],
  ['to', 'target'],
  ['expr', 'expression', 'formula', 'latex'],
  ['code', 'content', 'text'],
  ['language', 'lang'],
  ['ui', 'program'],
  ['temp', 'temperature', 'high'],
  ['icon', 'condition'],
  ['preview', 'body', 'snippet'],
  ['fromCode', 'from'],
  ['toCode', 'to'],
  ['timeZone', 'timezone', 'tz'],
  ['factor', 'rate'],
]

/** The value of a field, or of another one with the same meaning when it is absent. */
export function fieldOf(fields: JsonObject, name: string): unknown {
  const names = [name, ...(SAME_MEANING.find((group) => group.includes(name)) ?? [])]
  return fields[names.find((each) => (fields[each] ?? '') !== '') ?? name]
}

/** Adds the named fields that are absent, where another one with the same meaning has a value. */
export const withFields = (fields: JsonObject, names: string[]): JsonObject => ({
  ...fields,
  ...Object.fromEntries(
    names.map((name) => [name, fieldOf(fields, name)]).filter(([, value]) => value !== undefined),
  ),
})

/** An entry of a list with the named fields. A bare text is its main one, and a list has them in their order. */
export function entryOf(entry: unknown, names: string[]): JsonObject {
  if (Array.isArray(entry)) return Object.fromEntries(names.map((name, index) => [name, entry[index]]))
  const main = names.find((name) => MAIN_TEXT.includes(name)) ?? names[0]!
  return withFields(asObject(entry) ?? { [main]: entry }, names)
}
