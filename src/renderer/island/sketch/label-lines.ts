/** Wraps a label into at most two lines of `limit` characters. */
export function labelLines(text: string, limit = 16): string[] {
  const lines: string[] = []
  for (const word of text.split(/\s+/).filter(Boolean)) {
    const last = lines.at(-1)
    if (last !== undefined && last.length + 1 + word.length <= limit) lines[lines.length - 1] += ` ${word}`
    else if (lines.length < 2) lines.push(word.slice(0, limit))
    else return [lines[0]!, `${last!.slice(0, limit - 1)}…`]
  }
  return lines
}
