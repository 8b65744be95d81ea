/** Adapts the text to the application: a terminal would run the text before a line break. */
export function textForTarget(text: string, isTerminal: boolean): string {
  if (!isTerminal || !/[\r\n]/.test(text)) return text
  const lines = text.split(/[\r\n]+/).map((line) => {
    const command = line.trim()
    // A trailing backslash continues the command on the next line.
    return command.endsWith('\\') ? command.slice(0, -1).trimEnd() : command
  })
  return lines.filter(Boolean).join(' ')
}
