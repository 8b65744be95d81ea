import { cutCharsSafe } from '../../../shared/util/cut-text.ts'

const PROMPT_MAX_CHARS = 20_000

/** The text that a coding agent can take as its first prompt. Null when nothing is left of it. */
export function cleanHandoffPrompt(raw: unknown): string | null {
  if (typeof raw !== 'string') return null
  const text = raw
    .replace(/\r\n?/g, '\n')
    // biome-ignore lint/suspicious/noControlCharactersInRegex: these are removed
    .replace(/[\0-\x08\x0b-\x1f\x7f]/g, '')
    .trim()
  const prompt = cutCharsSafe(text, PROMPT_MAX_CHARS)
  // The agent would read it as an option.
  return prompt.startsWith('-') ? `Task:\n${prompt}` : prompt || null
}
