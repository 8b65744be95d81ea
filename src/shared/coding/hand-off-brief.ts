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

/** Also matches some asks for new work, where the care does no harm. */
const BROKEN =
  /\b(?:fix(?:es|ed|ing)?|repair(?:ing)?|debug|broken?|breaks|crash(?:es|ed|ing)?|fail(?:s|ed|ing|ure)?|errors?|bugs?|not working|stopped working|(?:is|are|went) (?:down|stuck)|blank (?:page|screen)|hangs|freezes|(?:gives|shows|returns) an? [45]\d\d|(?:does|did|is|are|wo|ca)n['’]t|cannot|wrong)\b/i
const PROJECT = /\b(?:site|website|app|project|page|code|build|repo)s?\b/i

/** What an agent that repairs a project is told, because the user may not know git well enough to undo its work. */
const CARE = [
  'Never force-push, never run git reset --hard and never delete a commit: every change must be undoable.',
  'Keep secrets out of git: leave .env and any file with keys out of it, check that .gitignore lists .env before the first commit, and never say the value of a key.',
  'Change only the files that the fix needs.',
  'Before you change a file, copy every file that you will change, with its path, into a new folder named after the project and the date and time in ~/.jarn-undo, and write the output of git rev-parse HEAD down there. Copying these files back undoes your work.',
].join(' ')

/** Tells a coding agent whether it stands in a project or in the folder of all projects. */
export function withBrief(place: keyof typeof BRIEFS, prompt: string, folderName: string): string {
  const name = folderName
    .replace(/[^\p{L}\p{N}_ .-]/gu, '')
    .trim()
    .slice(0, FOLDER_NAME_MAX)
  const [start, end] = BRIEFS[place]
  const care = place === 'existing' && BROKEN.test(prompt) && PROJECT.test(prompt) ? `\n\n${CARE}` : ''
  return `${start}${name && ` (${name})`}${end}${care}\n\n${prompt}`
}

/** The user's part of a prompt that Jarn handed to an agent. */
export function withoutBrief(text: string): string {
  for (const [start, end] of Object.values(BRIEFS)) {
    const at = text.startsWith(start) ? text.indexOf(end) : -1
    if (at < 0) continue
    const rest = text.slice(at + end.length).trim()
    return rest.startsWith(CARE) ? rest.slice(CARE.length).trim() : rest
  }
  return text
}
