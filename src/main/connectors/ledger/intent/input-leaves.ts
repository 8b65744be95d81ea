/*
 * Flattens a tool's nested input into a list of scalars, each with the keys that lead to it, in
 * the order of the input.
 */
import { asObject } from '../../../../shared/util/json.ts'

const MAX_DEPTH = 5
const MAX_LEAVES = 200

/** One scalar of a tool's input. */
export interface InputLeaf {
  /** The keys from the top, without positions in lists. */
  path: readonly string[]
  key: string
  value: string
}

export function leaves(input: unknown): InputLeaf[] {
  const found: InputLeaf[] = []
  function walk(value: unknown, path: readonly string[], depth: number): void {
    // A list uses up a level but adds no key to the path. Null and scalars outside any object are
    // left out.
    if (depth > MAX_DEPTH || found.length > MAX_LEAVES) return
    const object = asObject(value)
    if (Array.isArray(value)) for (const each of value) walk(each, path, depth + 1)
    else if (object) for (const [key, each] of Object.entries(object)) walk(each, [...path, key], depth + 1)
    else if (path.length > 0 && ['string', 'number', 'boolean'].includes(typeof value))
      found.push({ path, key: path.at(-1)!, value: String(value) })
  }
  walk(input, [], 0)
  return found
}
