import { textOr } from '../util/json.ts'

export type ProsePart = { kind: 'prose'; text: string } | { kind: 'code'; language: string; code: string }

/** A word counts as the language only at the end of its line, so that ```ls -l``` keeps its "ls". */
const FENCED_BLOCK =
  /(?:(?<=^|\n)(?<indent>[ \t]+))?(?<fence>`{3,})(?:(?<tag>[a-z\d+#.-]*)[ \t]*\r?\n)?(?<body>[\s\S]*?)\k<fence>/gi

/** Code inside a list is indented as far as its fence. */
const withoutIndent = (code: string, indent: string) =>
  indent ? code.replace(new RegExp(`^[ \\t]{1,${indent.length}}`, 'gm'), '') : code

/** Cuts answer text around its fenced code. A fence that is never closed stays in the prose. */
export function splitProse(value: unknown): ProsePart[] {
  const text = textOr(value, '')
  const parts: ProsePart[] = []
  function addProse(prose: string): void {
    if (prose.trim()) parts.push({ kind: 'prose', text: prose.trim() })
  }
  let end = 0
  for (const { 0: block, index, groups = {} } of text.matchAll(FENCED_BLOCK)) {
    const { indent = '', tag, body = '' } = groups
    addProse(text.slice(end, index))
    if (body.trim())
      parts.push({
        kind: 'code',
        language: tag?.toLowerCase() || 'code',
        code: withoutIndent(body, indent).trimEnd(),
      })
    end = index + block.length
  }
  addProse(text.slice(end))
  return parts
}
