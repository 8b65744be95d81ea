/*
 * Assembles the texts that are sent to the model. The system prompt depends only on the idea: two
 * patterns decide between a new project and a change, and the length decides whether details may
 * be assumed. The user prompt carries the idea itself with notes on the tool, the style and
 * earlier knowledge. The enhancer appends the block of skills to it, so that block brings its own
 * separator.
 */
import type { EnhanceOptions, EnhancePromptRequest } from '../../../shared/coding/enhance-prompt.ts'

/**
 * In characters after trimming. An idea of exactly 90 still counts as short.
 */
const SHORT_IDEA = 90
/**
 * These phrases say outright that a project is new. Besides choosing CREATE, they turn the
 * short-prompt rule off, which a match of BUILDS_PRODUCT alone does not.
 */
const NEW_PROJECT =
  /\b(?:from scratch|new project|new app|start a new|create a new app|greenfield|scaffold)\b/i
/**
 * Wants a verb of making and a kind of product with at most 20 letters, digits or spaces between
 * them. "make a landing page" matches. "make the dashboard load faster" doesn't, because "the"
 * after the verb points at something that exists. Neither does "make a copy button for my page",
 * where 22 characters lie between "make" and "page".
 */
const BUILDS_PRODUCT =
  /\b(?:build|make|create|spin ?up|whip ?up|put ?together)\b(?! (?:the|this|my|our|your)\b)[a-z0-9 ]{0,20}\b(?:app|application|site|website|web ?app|landing(?: page)?|page|project|tool|dashboard|store|shop|blog|portfolio|marketplace|saas|mvp|prototype|game|clone)\b/i

const STYLE_MODIFIERS: Record<EnhanceOptions['style'], string> = {
  detailed: 'Name every behavior and value that the result needs, and leave out what it does not.',
  concise: 'Use one to three sentences, and keep every value that the result needs.',
}

/** By the id of the tool or site that the prompt is for. */
const SITE_CONTEXTS: Readonly<Record<string, string>> = {
  'claude-code': 'For Claude Code, which reads the project itself: name files only when the user did.',
  codex: 'For Codex, which reads the project itself: name files only when the user did.',
  cursor: 'For Cursor, which works in the open project: name files only when the user did.',
  lovable: 'For Lovable, which builds web apps from a description: describe pages and behavior, not code.',
  bolt: 'For Bolt, which builds web apps from a description: describe pages and behavior, not code.',
  replit: 'For Replit, whose agent builds and runs the app: say what the running app must do.',
  rork: 'For Rork, which builds mobile apps from a description: describe screens and gestures, not code.',
  v0: 'For v0, which writes user interfaces: describe the components, their states and their layout.',
}

const ROLE =
  'You are Jarn, an elite prompt engineer. You turn rough ideas into precise, actionable prompts for AI coding assistants such as Lovable, V0, Replit, Bolt and Rork. Your prompts get the right result at the first try.'

const GUIDANCE = 'This is a new project. Name a tech stack and a structure where that helps.'

/**
 * Goes only with the ITERATE mode, in the place that GUIDANCE takes for CREATE.
 */
const CONSTRAINT = `The user has existing code, or its setup may be assumed.
Never suggest to start over or to create a new project.
Ask only for the specific change. Give no architecture overview, file structure or setup instructions.`

/**
 * Works together with sanitizeEnhancedPrompt: this asks the model not to request more context, and
 * that function cuts the answer where it does so anyway.
 */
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

/**
 * Sent in both modes. "make a login form" names no kind of product, so it is itself an ITERATE
 * idea, and its output begins with "Add" as the first principle asks.
 */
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

/**
 * The score agrees with this in part: "beautiful", "modern" or "sleek" in an answer costs it 10
 * points.
 */
const BANNED_PHRASES = `"Create a beautiful/modern/sleek...", "Build an amazing...", "Implement a robust...", and any other vague adjective.`

const INSTRUCTIONS =
  'Transform the input by these rules. Output only the enhanced prompt, without an explanation or a preamble.'

/** The instructions for a rough idea: whether it starts a project, and whether it is too short to hold details. */
export function buildSystemPrompt(idea: string): string {
  // Used for the decisions only. The idea is not part of the system prompt and reaches the model
  // through buildEnhancementPrompt.
  const text = idea.trim()
  // The patterns have no g flag, so test keeps no position from one call to the next and the
  // shared constants can be reused.
  const isExplicitlyNew = NEW_PROJECT.test(text)
  const isNew = isExplicitlyNew || BUILDS_PRODUCT.test(text)
  // An idea of blanks alone is not short, so it doesn't get the rule about assumptions.
  const isShort = text.length > 0 && text.length <= SHORT_IDEA
  // The order here is the order in the prompt. A section whose body is false is left out together
  // with its tags.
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
export function buildEnhancementPrompt({ idea, options, site = '', memory }: EnhancePromptRequest): string {
  const known = memory?.trim()
  // Object.hasOwn keeps a site such as "constructor" from picking up an inherited member of the
  // object. A site without an entry, or an option that is off, gives a falsy value, which the
  // filter removes so that no blank line stays behind.
  const notes = [
    Object.hasOwn(SITE_CONTEXTS, site) && SITE_CONTEXTS[site],
    STYLE_MODIFIERS[options.style],
    options.includeUI && 'Include UI polish: hover states, transitions, responsive.',
    options.includeSteps && 'Break into numbered steps if complex.',
    options.includeTech && 'Suggest specific libraries/tools.',
    known &&
      `[What Jarn already knows about this builder's work — use it to fill in details they did not say, NEVER to override what they did say]\n${known}`,
  ].filter(Boolean)
  // The style always gives a line, so something follows the separator even when the other notes
  // are absent.
  return `"${idea}"\n\n---\n${notes.join('\n')}`
}

/** The user's skills, for the end of the prompt. Empty when none has content. */
export function skillsBlock(skills: EnhancePromptRequest['skills'] = []): string {
  // Trimming only decides whether a skill counts. The content of one that does is passed on as it
  // was written.
  const blocks = skills.flatMap(({ name, content }) =>
    content.trim() ? [`### Skill: ${name}\n\n${content}`] : [],
  )
  // An empty string lets the caller append the result without a check, and leaves no heading
  // without skills below it.
  if (blocks.length === 0) return ''
  return `\n\n---\nUse the following skills when executing the tasks above:\n\n${blocks.join('\n\n---\n\n')}`
}
