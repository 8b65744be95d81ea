import { textOr } from '../util/json.ts'

export type ProsePart = { kind: 'prose'; text: string } | { kind: 'code'; language: string; code: string }

/** A word counts as the language only at the end of its line, so that ```ls -l``` keeps its "ls". */
const FENCED_BLOCK = /```(?:([a-z\d+#.-]*)[ \t]*\r?\n)?([\s\S]*?)```/gi

/** Cuts answer text around its fenced code. A fence that is never closed stays in the prose. */
export function splitProse(value: unknown): ProsePart[] {
  const text = textOr(value, '')
  const parts: ProsePart[] = []
  function addProse(prose: string): void {
    if (prose.trim()) parts.push({ kind: 'prose', text: prose.trim() })
  }
  let end = 0
  for (const { 0: block, 1: tag, 2: body = '', index } of text.matchAll(FENCED_BLOCK)) {
    addProse(text.slice(end, index))
    if (body.trim())
      parts.push({ kind: 'code', language: tag?.toLowerCase() || 'code', code: body.trimEnd() })
    end = index + block.length
  }
  addProse(text.slice(end))
  return parts
}
