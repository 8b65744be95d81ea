import { trimmedText } from '../../../../shared/util/cut-text.ts'
import { asObject, type JsonObject } from '../../../../shared/util/json.ts'
import { presentFields } from '../../../../shared/util/present.ts'
import { countOr } from '../session/arguments.ts'

export const DAY_MS = 86_400_000
export const MAX_LIMIT = 50
const DEFAULT_LIMIT = 10
const MAX_DAYS = 366
const MAX_TEXT_CHARS = 120

export const LIMIT_PROP = {
  type: 'integer',
  minimum: 1,
  maximum: MAX_LIMIT,
  description: `How many to return (default ${DEFAULT_LIMIT}).`,
}
export const DAYS_PROP = {
  type: 'integer',
  minimum: 1,
  maximum: MAX_DAYS,
  description: 'Only the last this many days. Leave out for the newest ones.',
}

export const limitOf = ({ limit }: JsonObject): number => countOr(limit, DEFAULT_LIMIT, MAX_LIMIT)

/** Returns undefined when the read is not limited to the last days. */
export function daysOf({ days }: JsonObject): number | undefined {
  const whole = typeof days === 'number' && Number.isFinite(days) ? Math.round(days) : 0
  return whole > 0 ? Math.min(whole, MAX_DAYS) : undefined
}

export const textOf = (value: unknown, max = MAX_TEXT_CHARS): string => trimmedText(value, max)

/** The date in UTC, as YYYY-MM-DD. */
export const isoDay = (time: number): string => new Date(time).toISOString().slice(0, 10)

/** The listed members that have a value, in this order. */
export function pick(value: unknown, keys: readonly string[]): JsonObject {
  const object = asObject(value) ?? {}
  return Object.fromEntries(keys.map((key) => [key, object[key]]).filter(([, each]) => (each ?? '') !== ''))
}

/** The query with the parameters that have a value, or "". */
export function queryOf(parameters: Record<string, string | number | undefined>): string {
  const query = new URLSearchParams()
  for (const [name, value] of Object.entries(presentFields(parameters))) query.set(name, String(value))
  return query.size > 0 ? `?${query}` : ''
}
