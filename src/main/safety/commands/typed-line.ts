export interface TypedLine {
  /** Everything that this write submitted, followed by the line that is still being typed. */
  line: string
  /** The line that is still being typed. */
  pending: string
}

/** Replays a write to a terminal over the line that was typed before it. */
export function typedLine(pending: string, text: string): TypedLine {
  let submitted = ''
  let current = [...pending]
  for (const char of text) {
    if (char === '\x7f' || char === '\b') current.pop()
    else if (char === '\x15' || char === '\x03') current = []
    else if (char === '\n' || char === '\r') {
      submitted += current.join('') + char
      current = []
    } else current.push(char)
  }
  return { line: submitted + current.join(''), pending: current.join('') }
}
