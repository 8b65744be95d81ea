/** Whether a tool reads its input, which its caller may leave open for ever. */
export function readsInput(tool: string, args: string[]): boolean {
  if (tool === '/usr/bin/osascript') return !args.includes('-e') && (args.includes('-') || args.length === 0)
  return tool === '/usr/bin/plutil' && args.at(-1) === '-'
}
