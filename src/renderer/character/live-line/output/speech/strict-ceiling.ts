import { cutCharsSafe } from '../../../../../shared/util/cut-text.ts'

/** Cuts a line to at most `max` characters, at a sentence end where there is one. */
export function strictCeiling(line: string, max: number): string {
  if (line.length <= max) return line
  const head = cutCharsSafe(line, max)
  if (/[.!?]$/.test(head) && /\s/.test(line.charAt(head.length))) return head
  const lastEnd = Math.max(...['. ', '! ', '? ', '.\n'].map((end) => head.lastIndexOf(end)))
  return lastEnd > 0 ? head.slice(0, lastEnd + 1) : head.trimEnd()
}
