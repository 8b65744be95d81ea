import { asObject, type JsonObject } from './json.ts'

type Absent = undefined | null | '' | false

/** The fields that have content: those that are undefined, null, false, "" or an empty list are left out. */
export function presentFields<Fields extends object>(
  fields: Fields,
): { [Key in keyof Fields]?: Exclude<Fields[Key], Absent> } {
  const hasContent = (value: unknown) => (Array.isArray(value) ? value.length > 0 : value === 0 || !!value)
  return Object.fromEntries(Object.entries(fields).filter(([, value]) => hasContent(value))) as never
}

/** The fields without those that are undefined. */
export const definedFields = <Fields extends object>(fields: Fields): Fields =>
  Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined)) as Fields

/** The value when it is a list, else an empty list. */
export const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : [])

/** The entries of a list as objects, keeping their positions: any other entry reads as an empty object. */
export const objectsOf = (value: unknown): JsonObject[] => listOf(value).map((entry) => asObject(entry) ?? {})
