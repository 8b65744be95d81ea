/** Names that every user of Jarn may say. */
export const JARN_KEYTERMS = [
  'Jarn',
  'Claude',
  'Claude Code',
  'Codex',
  'Cursor',
  'GitHub',
  'Xcode',
  'VS Code',
]
