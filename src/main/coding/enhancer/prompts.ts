const SHORT_IDEA = 90
const NEW_PROJECT =
  /\b(?:from scratch|new project|new app|start a new|create a new app|greenfield|scaffold)\b/i
const BUILDS_PRODUCT =
  /\b(?:build|make|create|spin ?up|whip ?up|put ?together)\b(?! (?:the|this|my|our|your)\b)[a-z0-9 ]{0,20}\b(?:app|application|site|website|web ?app|landing(?: page)?|page|project|tool|dashboard|store|shop|blog|portfolio|marketplace|saas|mvp|prototype|game|clone)\b/i

export interface PromptOptions {
  style: 'detailed'
  includeUI: boolean
  includeSteps: boolean
  includeTech: boolean
}

const STYLE_MODIFIERS: Record<PromptOptions['style'], string> = {
  detailed: 'Name every behavior and value that the result needs, and leave out what it does not.',
}

const ROLE =
  'You are Jarn, an elite prompt engineer. You turn rough ideas into precise, actionable prompts for AI coding assistants such as Lovable, V0, Replit, Bolt and Rork. Your prompts get the right result at the first try.'

const GUIDANCE = 'This is a new project. Name a tech stack and a structure where that helps.'

const CONSTRAINT = `The user has existing code, or its setup may be assumed.
Never suggest to start over or to create a new project.
Ask only for the specific change. Give no architecture overview, file structure or setup instructions.`

const SHORT_PROMPT_RULE = `The idea is short on purpose. Make reasonable assumptions and write the best possible prompt.
Never ask for more context, for a screenshot or for details, and never complain that they are missing. The coding tool can ask later.
Output only the improved prompt.`

const PRINCIPLES = `1. Start with the verb: "Add", "Fix", "Change", "Create" or "Update".
2. Be specific: exact colors, sizes and behaviors, not adjectives.
3. Ask for one task. Use a numbered list when there are several.
4. State the expected result.
5. Name edge cases only when they are not obvious: empty states, errors, loading.`

const OUTPUT_FORMAT = `The first line states the action.
Bullet points follow for the requirements, only when they are needed.
Give specific values instead of adjectives.`

const EXAMPLES = `Input: make a login form
Output: Add a login form with email and password.
- Both fields are required. Check the email's format when the field loses focus.
- The "Sign in" button is disabled until both fields are valid, and shows a spinner while the request runs.
- On a 401, show "Wrong email or password" in #DC2626 below the password field, and keep the typed email.
- After sign-in, go to /dashboard.

Input: fix the button, it does nothing
Output: Fix the "Save" button so that a click submits the form once.
- Disable it while the request runs.
- Show "Saved" for 2 seconds on success. On an error, show its message and keep the user's input.

Input: dark mode
Output: Add a dark mode with a toggle in the header.
- Dark colors: background #0F172A, text #E2E8F0, borders #334155.
- Follow the system's setting at the first visit, then keep the user's choice in localStorage.
- Apply the choice before the first paint, so that the page does not flash white.`

const BANNED_PHRASES = `"Create a beautiful/modern/sleek...", "Build an amazing...", "Implement a robust...", and any other vague adjective.`

const INSTRUCTIONS =
  'Transform the input by these rules. Output only the enhanced prompt, without an explanation or a preamble.'

/** The instructions for a rough idea: whether it starts a project, and whether it is too short to hold details. */
export function buildSystemPrompt(idea: string): string {
  const text = idea.trim()
  const isExplicitlyNew = NEW_PROJECT.test(text)
  const isNew = isExplicitlyNew || BUILDS_PRODUCT.test(text)
  const isShort = text.length > 0 && text.length <= SHORT_IDEA
  const sections: [string, string | false][] = [
    ['role', ROLE],
    ['mode', isNew ? 'CREATE' : 'ITERATE'],
    isNew ? ['guidance', GUIDANCE] : ['constraint', CONSTRAINT],
    ['short_prompt_rule', isShort && !isExplicitlyNew && SHORT_PROMPT_RULE],
    ['principles', PRINCIPLES],
    ['output_format', OUTPUT_FORMAT],
    ['examples', EXAMPLES],
    ['banned_phrases', BANNED_PHRASES],
    ['instructions', INSTRUCTIONS],
  ]
  return sections.flatMap(([name, body]) => (body ? [`<${name}>\n${body}\n</${name}>`] : [])).join('\n\n')
}

/** The idea with what the user wants of the prompt. */
export function buildEnhancementPrompt(idea: string, options: PromptOptions): string {
  const notes = [
    STYLE_MODIFIERS[options.style],
    options.includeUI && 'Include UI polish: hover states, transitions, responsive.',
    options.includeSteps && 'Break into numbered steps if complex.',
    options.includeTech && 'Suggest specific libraries/tools.',
  ].filter(Boolean)
  return `"${idea}"\n\n---\n${notes.join('\n')}`
}
