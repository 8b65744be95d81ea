import { isDeepStrictEqual } from 'node:util'
import { attempt } from '../../../../shared/util/attempt.ts'
import { asObject } from '../../../../shared/util/json.ts'
import type { Side } from './unmerged-files.ts'

export type Versions = Readonly<Record<'base' | Side, string>>

/** Undefined stands for a value that is not there. */
interface Values {
  base: unknown
  ours: unknown
  theirs: unknown
}

class BothChanged extends Error {}

const isSorted = (names: readonly string[]) => names.every((name, at) => at === 0 || names[at - 1]! < name)

/** Takes the `incoming` side of a value that both have changed. Without one, it throws. */
function mergedValue(values: Values, incoming: Side | undefined, onIncoming: () => void): unknown {
  const { base, ours, theirs } = values
  if (isDeepStrictEqual(ours, theirs) || isDeepStrictEqual(theirs, base)) return ours
  if (isDeepStrictEqual(ours, base)) return theirs
  // A changed value wins over its deletion.
  if (ours === undefined || theirs === undefined) return ours ?? theirs
  if (Array.isArray(ours) && Array.isArray(theirs)) {
    const before: unknown[] = Array.isArray(base) ? base : []
    const isIn = (list: readonly unknown[]) => (item: unknown) =>
      list.some((each) => isDeepStrictEqual(each, item))
    if (before.every(isIn(ours)) && before.every(isIn(theirs)))
      return [...ours, ...theirs.filter((item) => !isIn(ours)(item))]
  }
  const [mine, other] = [asObject(ours), asObject(theirs)]
  if (mine && other) {
    const before = asObject(base)
    const names = [...new Set([...Object.keys(mine), ...Object.keys(other)])]
    if (isSorted(Object.keys(mine)) && isSorted(Object.keys(other))) names.sort()
    const merged = names.map((name) => {
      const each = { base: before?.[name], ours: mine[name], theirs: other[name] }
      return [name, mergedValue(each, incoming, onIncoming)]
    })
    return Object.fromEntries(merged.filter(([, value]) => value !== undefined))
  }
  if (!incoming) throw new BothChanged()
  onIncoming()
  return values[incoming]
}

/**
 * Merges the versions of a JSON file by its keys, because both versions of its lines lack a comma or set a key twice.
 * `lines` is their merge line by line, which keeps the layout where it comes to the same. Returns null when both have
 * changed one value and no side is `incoming`, and undefined for a text that is no JSON.
 */
export function mergeJson(
  { base, ours, theirs }: Versions,
  lines: string,
  incoming?: Side,
): { text: string; incoming: number } | null | undefined {
  const parsed = (text: string): unknown => attempt(() => JSON.parse(text))
  const values = { base: parsed(base), ours: parsed(ours), theirs: parsed(theirs) }
  if (values.ours === undefined || values.theirs === undefined) return undefined
  let count = 0
  try {
    const merged = mergedValue(values, incoming, () => count++)
    if (isDeepStrictEqual(parsed(lines), merged)) return { text: lines, incoming: count }
    const indent = /^[\t ]+/m.exec(ours)?.[0] ?? ''
    return { text: JSON.stringify(merged, null, indent) + (/\s*$/.exec(ours)?.[0] ?? ''), incoming: count }
  } catch (error) {
    if (error instanceof BothChanged) return null
    throw error
  }
}
