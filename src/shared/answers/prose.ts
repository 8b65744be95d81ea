import { textOr } from '../util/json.ts'

export type ProsePart = { kind: 'prose'; text: string } | { kind: 'code'; language: string; code: string }

/**
 * A word counts as the language only at the end of its line, so that ```ls -l``` keeps its "ls". A file's name or options
 * may follow it, as in ```ts:src/a.ts or ```js {1,3}.
 */
const OPENING =
  /(?:^(?<indent>[ \t]+))?(?<fence>`{3,}|(?<=^[ \t]*)~{3,}(?=[\w+#.-]*$))(?<info>(?<tag>[a-z\d+#.-]*)(?:[:{]\S*|[ \t]+(?:\{|\w+=)[^\n`]*)?[ \t]*\r?\n)?/gim
const LANGUAGE = /^[a-z][a-z\d+#.-]*\s*$/i

/** Code inside a list is indented as far as its fence. */
const withoutIndent = (code: string, indent: string) =>
  indent ? code.replace(new RegExp(`^[ \\t]{1,${indent.length}}`, 'gm'), '') : code

/**
 * Returns where the code ends that the text begins with; -1 when its fence is never closed. The code may hold three
 * backticks within a line, and whole fenced blocks when it is Markdown itself. Without a fence that ends its line, the
 * first one closes the code.
 */
function endOfCode(text: string, fence: string): number {
  const ends: number[] = []
  let openBlocks = 0
  for (const { 1: indent, 2: rest = '', index } of text.matchAll(
    new RegExp(`(?:(^[ \\t]*)|)${fence}(.*)`, 'gm'),
  )) {
    const beginsLine = indent !== undefined
    if (beginsLine && LANGUAGE.test(rest)) openBlocks++
    else if (!rest.trim() || (beginsLine && !/^\w/.test(rest))) {
      ends.push(index + (indent?.length ?? 0))
      if (openBlocks-- === 0) return ends.at(-1)!
    }
  }
  return ends[0] ?? text.indexOf(fence)
}

/** Cuts answer text around its fenced code. A fence that is never closed stays in the prose. */
export function splitProse(value: unknown): ProsePart[] {
  const text = textOr(value, '')
  const parts: ProsePart[] = []
  function addProse(prose: string): void {
    if (prose.trim()) parts.push({ kind: 'prose', text: prose.trim() })
  }
  let end = 0
  for (const { 0: opening, index, groups = {} } of text.matchAll(OPENING)) {
    if (index < end) continue
    const { indent = '', fence = '', info, tag } = groups
    const start = index + opening.length
    const rest = text.slice(start)
    const length = info === undefined ? rest.indexOf(fence) : endOfCode(rest, fence)
    if (length < 0) continue
    addProse(text.slice(end, index))
    const code = withoutIndent(rest.slice(0, length), indent).trimEnd()
    if (code) parts.push({ kind: 'code', language: (info && tag?.toLowerCase()) || 'code', code })
    end = start + length + fence.length
  }
  addProse(text.slice(end))
  return parts
}
