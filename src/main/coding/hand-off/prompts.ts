import { cutCharsSafe } from '../../../shared/util/cut-text.ts'

const PROMPT_MAX_CHARS = 20_000
const FOLDER_NAME_MAX = 60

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

function inParentheses(folderName: string): string {
  const name = folderName
    .replace(/[^\p{L}\p{N}_ .-]/gu, '')
    .trim()
    .slice(0, FOLDER_NAME_MAX)
  return name && ` (${name})`
}

export const existingProjectBrief = (prompt: string, folderName: string): string =>
  `You are working in an existing project${inParentheses(folderName)}, the folder you are in. Read the code that is already there first, then change it to do what is asked below. Keep what already works, and neither start over nor scaffold a new project.\n\n${prompt}`

export const projectsRootBrief = (prompt: string, folderName: string): string =>
  `You are in a root folder for projects${inParentheses(folderName)}. Create a clean new subfolder for this project, and use any existing code here only as reference where helpful.\n\n${prompt}`
