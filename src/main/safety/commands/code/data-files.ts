import { asObject, parseJson } from '../../../../shared/util/json.ts'

const PATHS_MAX = 200

/** The texts to which the fields lead in a JSON value. The entries of lists are not told apart. */
function textsAt(value: unknown, fields: readonly string[]): string[] {
  if (typeof value === 'string') return fields.length === 0 ? [value] : []
  const [field = '', ...rest] = fields
  const object = asObject(value)
  if (object && Object.hasOwn(object, field)) return textsAt(object[field], rest)
  return Object.values(value ?? {}).flatMap((each) => textsAt(each, fields))
}

/** The paths that a file gives to the code that reads it: a file of JSON, or a list with a path on each line. */
export function pathsInData(text: string, fields: readonly string[]): string[] {
  const value = parseJson(text)
  const texts =
    value === undefined
      ? text.split(/[\n\t\0,;"]+|\s+(?=[~/])/).map((each) => each.trim())
      : textsAt(value, fields)
  return texts.filter((each) => /^[~/]./.test(each)).slice(0, PATHS_MAX)
}
