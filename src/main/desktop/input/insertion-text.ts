/** The text as the application can take it: a terminal would run what stands before a line break. */
export function textForTarget(text: string, isTerminal: boolean): string {
  if (!isTerminal || !/[\r\n]/.test(text)) return text
  const lines = text.split(/[\r\n]+/).map((line) => {
    const command = line.trim()
    // It says that the command goes on in the next line.
    return command.endsWith('\\') ? command.slice(0, -1).trimEnd() : command
  })
  return lines.filter(Boolean).join(' ')
}
