/*
 * Reduces a phrase to the bare name of a workspace, or to an empty string when no usable name is
 * left.
 */
import { MAX_NAME_LEN } from '../../../shared/workspaces/workspaces.ts'
import { NAME_TRAILING_RE, NOUN } from './patterns.ts'

/**
 * Takes off one word only: "my the garden" becomes "the garden".
 */
const LEADING_WORD = /^(?:my|our|the|a|an|this|that)\s/i
const NOUN_AT_END = new RegExp(String.raw`\s${NOUN}$`, 'i')
const NO_NAME = new RegExp(
  `^(?:(?:this|that) one|an?|the|my|our|it|this|that|one|here|something else|(?:another|different|new) name|${NOUN})$`,
  'i',
)

/** Cleans a workspace name. Returns an empty string when it is not a name. */
export function cleanWorkspaceName(text: string): string {
  // The patterns are anchored to the ends, so the text is trimmed again after each cut.
  const name = text
    .replace(/[“”"']/g, '')
    .trim()
    .replace(NAME_TRAILING_RE, '')
    .trim()
    .replace(LEADING_WORD, '')
    .trim()
    .replace(NOUN_AT_END, '')
    .trim()
    .replace(/[.,;:!?]+$/, '')
    .trim()
    .replace(/\s+/g, ' ')
  // Length is measured after the cleaning, and a name that is too long is refused, not shortened.
  return name.length > MAX_NAME_LEN || NO_NAME.test(name) ? '' : name
}
