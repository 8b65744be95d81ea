/** The longest texts that the service stores. */
const LIMITS = { name: 120, description: 300, content: 20_000 } as const

/**
 * `null` and `undefined` become an empty string, not the words "null" or "undefined". Trimming
 * comes before cutting, so spaces at the front use up none of the length.
 */
export const trimmedTo = (value: unknown, length: number): string =>
  String(value ?? '')
    .trim()
    .slice(0, length)

/**
 * Taken from the keys of `LIMITS`, so a field can't be cleaned without a limit.
 */
export type SkillField = keyof typeof LIMITS

/**
 * A content of 25,000 characters comes back with 20,000, and one of blanks comes back empty, which
 * callers treat as missing.
 */
export const cleanField = (field: SkillField, value: unknown): string => trimmedTo(value, LIMITS[field])
