/*
 * Shortens a model id for display, to a known family with its version or else to the first 24
 * characters.
 */
import { capitalised } from '../../../../shared/util/words.ts'

/**
 * The version is read only after the family, so the "3-5" in "claude-3-5-haiku" is ignored.
 */
const FAMILY = /(fable|opus|sonnet|haiku)(?:[-_](\d+(?:[-.]\d+)*))?/i
const OTHER_ID_CHARS = 24

/** "claude-opus-4-1-20250805" is "Opus 4.1". */
export function prettyModel(id: string): string {
  const [, family, version = ''] = FAMILY.exec(id) ?? []
  if (!family) return id.slice(0, OTHER_ID_CHARS)
  // A longer group is a date.
  const groups = version.split(/[-.]/).filter((group) => group && group.length <= 2)
  return [capitalised(family.toLowerCase()), groups.join('.')].filter(Boolean).join(' ')
}
