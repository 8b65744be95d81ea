const IN_BACKGROUND = /\b(?:(?:in|on) the background|background (?:task|job|agent))\b/i

/** The coding agent that the user wants for the work. An explicit background task is Jarn's own. */
export function namedCodingAgent(words: string): 'Claude Code' | 'Codex' | undefined {
  if (IN_BACKGROUND.test(words)) return undefined
  if (/\bclaude ?code\b/i.test(words)) return 'Claude Code'
  return /\bcodex\b/i.test(words) ? 'Codex' : undefined
}
