const FOLDER_NAME_MAX = 60

/** What Jarn writes before a job, with the folder's name between the two parts. */
const BRIEFS = {
  existing: [
    'You are working in an existing project',
    ', the folder you are in. Read the code that is already there first, then change it to do what is asked below. Keep what already works, and neither start over nor scaffold a new project.',
  ],
  root: [
    'You are in a root folder for projects',
    '. Create a clean new subfolder for this project, and use any existing code here only as reference where helpful.',
  ],
} as const

/** Tells a coding agent whether it stands in a project or in the folder of all projects. */
export function withBrief(place: keyof typeof BRIEFS, prompt: string, folderName: string): string {
  const name = folderName
    .replace(/[^\p{L}\p{N}_ .-]/gu, '')
    .trim()
    .slice(0, FOLDER_NAME_MAX)
  const [start, end] = BRIEFS[place]
  return `${start}${name && ` (${name})`}${end}\n\n${prompt}`
}

/** The user's part of a prompt that Jarn handed to an agent. */
export function withoutBrief(text: string): string {
  for (const [start, end] of Object.values(BRIEFS)) {
    const at = text.startsWith(start) ? text.indexOf(end) : -1
    if (at >= 0) return text.slice(at + end.length).trim()
  }
  return text
}
