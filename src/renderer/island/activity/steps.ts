/*
 * Reads the raw activity lines of coding agents and turns them into plain steps and typed events.
 * `toolStep` splits a line into a tool name and its detail; `friendlyStep` words that pair for
 * people, and `eventOf` uses the same split to tell tool lines from prose. `activityEvents`
 * accepts unknown data and keeps only entries that have text.
 */
import { isPlainObject, textOr } from '../../../shared/util/json.ts'

/**
 * Accepts a capitalised word, a name with a double underscore, a lower-case name with single
 * underscores, or a word ending in a colon. A lower-case first word such as "fix" does not match,
 * so that line stays prose.
 */
const TOOL_NAME = /^(?:[A-Z][A-Za-z]*|[\w-]+__[\w-]+|[a-z]+(?:_[a-z]+)+|[\w-]+:)$/
const MCP_TOOL = /^(?:mcp__)?([\w-]+?)__/

/**
 * With `keepsFile` the last part of the path follows the verb; for the other tools the detail is
 * dropped.
 */
const FRIENDLY_TOOLS = new Map<string, { past: string; present: string; keepsFile?: true }>([
  ['Read', { past: 'Read', present: 'Reading', keepsFile: true }],
  ['Edit', { past: 'Edited', present: 'Editing', keepsFile: true }],
  ['MultiEdit', { past: 'Edited', present: 'Editing', keepsFile: true }],
  ['NotebookEdit', { past: 'Edited', present: 'Editing', keepsFile: true }],
  ['Write', { past: 'Wrote', present: 'Writing', keepsFile: true }],
  ['apply_patch', { past: 'Edited', present: 'Editing', keepsFile: true }],
  ['Bash', { past: 'Ran a command', present: 'Running a command' }],
  ['exec_command', { past: 'Ran a command', present: 'Running a command' }],
  ['Grep', { past: 'Searched the code', present: 'Searching the code' }],
  ['Glob', { past: 'Looked for files', present: 'Looking for files' }],
  ['WebFetch', { past: 'Read a web page', present: 'Reading a web page' }],
  ['WebSearch', { past: 'Searched the web', present: 'Searching the web' }],
  ['TodoWrite', { past: 'Updated the plan', present: 'Updating the plan' }],
  ['Task', { past: 'Started a helper', present: 'Starting a helper' }],
  ['Agent', { past: 'Started a helper', present: 'Starting a helper' }],
])

/** Splits a tool line into the tool's name and its detail. */
function toolStep(written: string): { verb: string; chip: string } {
  const line = written.trim()
  // Splits at the first space, and the `s` flag lets the detail run over several lines. A line
  // without a space leaves `head` empty, fails the name test and comes back whole, with no chip.
  const [, head = '', rest = ''] = /^([^ ]+) (.*)$/s.exec(line) ?? []
  if (!TOOL_NAME.test(head)) return { verb: line, chip: '' }
  return { verb: head, chip: head === 'Said' ? rest.trim().replace(/^"|"$/g, '') : rest.trim() }
}

/**
 * Tells a written description from a real command: "Run the tests" passes, while "npm test" fails
 * on its first letter, and pipes, redirects or a " -" option fail too.
 */
const isCommandDescription = (detail: string) => /^[A-Z][a-z]+ /.test(detail) && !/[|&;$<>]| -/.test(detail)

/** Turns a coding agent's raw tool line into a short plain step. */
export function friendlyStep(line: string, tense: 'past' | 'present' = 'past'): string {
  // The order matters: speech, colon lines and described commands return their own words before
  // the table is asked. "Edit src/cart/total.ts" gives "Edited total.ts" in the past tense. A line
  // with no detail comes back trimmed but otherwise as it was.
  const { verb, chip } = toolStep(line)
  if (!chip) return verb
  if (verb === 'Said') return chip
  if (verb.endsWith(':')) return line.trim()
  if (verb === 'Bash' && isCommandDescription(chip)) return chip
  const known = FRIENDLY_TOOLS.get(verb)
  if (known) return known.keepsFile ? `${known[tense]} ${chip.split(/[\\/]/).at(-1)}` : known[tense]
  // An unlisted tool is named by its server when it has one: "mcp__git_hub__search issues" becomes
  // "Used Git Hub".
  const server = MCP_TOOL.exec(verb)?.[1]
    ?.replace(/[-_]+/g, ' ')
    .replace(/\b[a-z]/g, (letter) => letter.toUpperCase())
  return `${tense === 'past' ? 'Used' : 'Using'} ${server ?? verb}`
}

/**
 * One list serves both the `kind` type and the check of incoming values in `eventOf`, so the two
 * cannot drift apart.
 */
const KINDS = ['tool', 'prose', 'subagent', 'question', 'done'] as const

export interface ActivityEvent {
  /** 0 when unknown. */
  at: number
  kind: (typeof KINDS)[number]
  line: string
  subagentId?: string
}

function eventOf(entry: unknown): ActivityEvent | undefined {
  if (typeof entry === 'string') {
    const { verb, chip } = toolStep(entry)
    // Must agree with `friendlyStep`, which also treats "Said" lines and colon lines as text and
    // not as tool use.
    const isTool = chip !== '' && verb !== 'Said' && !verb.endsWith(':')
    return { at: 0, kind: isTool ? 'tool' : 'prose', line: entry.trim() }
  }
  if (!isPlainObject(entry)) return undefined
  const { at, subagentId } = entry
  // Bad fields are replaced, not rejected: an unusable time becomes 0, an unknown kind becomes
  // 'prose', and an empty `subagentId` is left out.
  return {
    at: typeof at === 'number' && Number.isFinite(at) && at > 0 ? at : 0,
    kind: KINDS.find((kind) => kind === entry.kind) ?? 'prose',
    line: textOr(entry.line, '').trim(),
    ...(typeof subagentId === 'string' && subagentId !== '' && { subagentId }),
  }
}

export function activityEvents(recent: unknown): ActivityEvent[] {
  if (!Array.isArray(recent)) return []
  // Drops entries that are neither text nor objects, and those whose line is blank. The order of
  // the rest is kept, and `sessionActivityLine` relies on it to find the latest event.
  return recent.map(eventOf).filter((event): event is ActivityEvent => Boolean(event?.line))
}
