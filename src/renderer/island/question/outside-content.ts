/**
 * Gives question and write cards the same warning about outside content.
 */
export const OUTSIDE_CONTENT_WARNING =
  'This came up after Jarn read outside content. Check it before you say yes.'
