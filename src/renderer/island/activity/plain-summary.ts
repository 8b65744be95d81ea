import { ellipsize } from '../../../shared/util/cut-text.ts'

/** Makes one plain line of a result written in light Markdown. Code blocks are dropped. */
export function plainSummary(text: string, limit = 140): string {
  const line = text
    .replace(/```[\s\S]*?(?:```|$)/g, ' ')
    .replace(/\[([^\]\n]*)\]\([^)\n]*\)/g, '$1')
    .replace(/^[ \t]*(?:[-*+]|\d+[.)]|#{1,6})[ \t]+/gm, '')
    .replace(/\*\*([^*]+)\*\*|`([^`]+)`/g, '$1$2')
    .replace(/\s+/g, ' ')
    .trim()
  return line ? ellipsize(line, limit) : 'Result ready'
}
