/**
 * Output references: `{{out:ID}}` stands for the output of a step or an artifact, `{{out:ID:2-5}}` for lines of it and
 * `{{out:ID:2}}` for one line.
 */
import { asObject } from '../../util/json.ts'

const REFERENCE = /\{\{\s*out:\s*([^\s{}:]+)(?::(\d+)(?:-(\d+))?)?\s*\}\}/g
export const WALK_DEPTH = 8

export type OutputLookup = (id: string) => string | null | undefined
export type Missing = { ok: false; missing: string }

export const referenceTo = (id: string): string => `{{out:${id}}}`

/** Copies a JSON value with `change` applied to every string above the depth limit. */
export function mapStrings<Value>(value: Value, change: (text: string) => string, depth = 0): Value {
  if (typeof value === 'string') return change(value) as Value
  if (depth >= WALK_DEPTH) return value
  if (Array.isArray(value)) return value.map((item) => mapStrings(item, change, depth + 1)) as Value
  const object = asObject(value)
  if (!object) return value
  const entries = Object.entries(object).map(([key, item]) => [key, mapStrings(item, change, depth + 1)])
  return Object.fromEntries(entries) as Value
}

/** Returns the ids that a text, or the strings inside a JSON value, refer to. */
export function referencedIds(value: unknown): string[] {
  const ids: string[] = []
  mapStrings(value, (text) => {
    for (const match of text.matchAll(REFERENCE)) ids.push(match[1]!)
    return text
  })
  return ids
}

export const hasReference = (value: unknown): boolean => referencedIds(value).length > 0

export const relinkRefs = (text: string, rename: (id: string) => string): string =>
  text.replace(REFERENCE, (_marker, id: string, first?: string, last = first) =>
    first === undefined ? referenceTo(rename(id)) : `{{out:${rename(id)}:${first}-${last}}}`,
  )

export function resolveRefs(text: string, get: OutputLookup): { ok: true; text: string } | Missing {
  const resolved = resolveRefsDeep(text, get)
  return resolved.ok ? { ok: true, text: resolved.value } : resolved
}

export function resolveRefsDeep<Value>(
  value: Value,
  get: OutputLookup,
): { ok: true; value: Value } | Missing {
  const missing = referencedIds(value).find((id) => typeof get(id) !== 'string')
  if (missing !== undefined) return { ok: false, missing }
  const fill = (text: string) =>
    text.replace(REFERENCE, (_marker, id: string, first?: string, last = first) =>
      first === undefined ? get(id)! : linesOf(get(id)!, Number(first), Number(last)),
    )
  return { ok: true, value: mapStrings(value, fill) }
}

function linesOf(output: string, first: number, last: number): string {
  const from = Math.max(1, first)
  return output
    .split('\n')
    .slice(from - 1, Math.max(from, last))
    .join('\n')
}
