/*
 * Recognises a command-line coding agent by its terminal's title, and the model it uses by the
 * text on its screen. Titles are cut into segments that are matched one by one. Screen text is
 * searched where a footer or banner would stand, in order of trust, and the first line that names
 * a model decides.
 */
import { withoutWindowSize } from './tabs/tab-row.ts'

const CLI_AGENTS = [
  { match: /^claude(?: code)?(?: --?\S.*)?$/i, cli: 'claude', doing: 'running Claude Code' },
  { match: /^codex(?: --?\S.*)?$/i, cli: 'codex', doing: 'running Codex' },
  { match: /^gemini(?: --?\S.*)?$/i, cli: 'gemini', doing: 'running the Gemini CLI' },
  { match: /^agy$/i, cli: 'agy', doing: 'running agy' },
  { match: /^aider$/i, cli: 'aider', doing: 'running Aider' },
  { match: /^opencode$/i, cli: 'opencode', doing: 'running OpenCode' },
  { match: /^cursor-agent$/i, cli: 'cursor-agent', doing: 'running the Cursor agent' },
]
const MODEL_RES = [
  /\bclaude-(?:opus|sonnet|haiku)(?:-\d+)+/gi,
  /\b(?:claude\s+)?(?:opus|sonnet|haiku)\s+\d+(?:\.\d+)?/gi,
  /\bgpt-\d+(?:\.\d+)?o?(?:-[a-z]+)*/gi,
  /\bgemini[\s-]+\d+(?:\.\d+)?(?:[\s-]+(?:pro|flash|lite))*/gi,
]
const FOOTER_RULE_RE = /^[╭╰]?[─━═-]{8,}[╮╯]?$/
const PROMPT_PREFIX_RE = /^[│┃]?\s*[>❯›▌](?:\s|$)/
const MARKS = /[◂▸▶]/

/**
 * A rough test for sentences: a leading bullet or a common English word marks the line as chat,
 * where a model may be mentioned without being in use.
 */
const looksLikeChatProse = (line: string) =>
  /^[⏺●•]/.test(line) || /\b(?:I|you|we|is|are|than|should|would|the)\b/.test(line)

type CliAgent = { cli: string; doing: string }

function matchCliToken(segment: string): CliAgent | null {
  const text = segment.trim().replace(/^[^\p{L}\p{N}./-]+/u, '')
  // The first word without its folders is tried after the whole segment: "/usr/bin/codex resume"
  // fails as a whole but yields "codex".
  const program = text.split(/\s/)[0]!.split('/').at(-1)!
  const [found] = [text, program].flatMap((each) => CLI_AGENTS.filter(({ match }) => match.test(each)))
  return found ? { cli: found.cli, doing: found.doing } : null
}

/** The coding agent that a terminal's title names. The first of several segments is the folder, and is not tried. */
export function detectCliAgentFromTitle(title: string): CliAgent | null {
  const segments = withoutWindowSize(title)
    .split(/\s[—–]\s/)
    .filter((segment) => segment.trim())
  // Pieces around a mark are tried before the plain segments, and here the first segment counts
  // too: "shop ▸ codex" gives Codex.
  const marked = segments.filter((segment) => MARKS.test(segment)).flatMap((segment) => segment.split(MARKS))
  return [...marked, ...segments.slice(segments.length > 1 ? 1 : 0)].map(matchCliToken).find(Boolean) ?? null
}

function lastModelMatch(line: string): string | null {
  const endOf = (match: RegExpExecArray) => match.index + match[0].length
  // The match that ends furthest right wins, and of two with the same end the longer one. "gpt-5 →
  // opus 4.1" gives "opus 4.1".
  const [last] = MODEL_RES.flatMap((pattern) => [...line.matchAll(pattern)]).sort(
    (a, b) => endOf(b) - endOf(a) || a.index - b.index,
  )
  return last?.[0].replace(/\s+/g, ' ') ?? null
}

/** The model that a coding agent's footer or banner shows, as opposed to one that its chat mentions. */
export function sniffModelFromScreenText(text: string): string | null {
  const lines = text.split('\n').flatMap((line) => line.trim() || [])
  const [first = ''] = lines
  // Text without line breaks has no footer to find, so its last 400 characters are searched before
  // its first 200.
  if (lines.length <= 1) return lastModelMatch(first.slice(-400)) ?? lastModelMatch(first.slice(0, 200))
  const end = lines.slice(-15)
  const divider = end.findLastIndex((line) => FOOTER_RULE_RE.test(line) || PROMPT_PREFIX_RE.test(line))
  // Lines below the last rule or prompt come first, from the bottom up and without the prose test.
  // Then follow the last eight lines, and finally the first six, where a banner would be.
  const candidates = [
    ...(divider < 0 ? [] : end.slice(divider + 1).reverse()),
    ...lines
      .slice(-8)
      .reverse()
      .filter((line) => !looksLikeChatProse(line)),
    ...lines
      .slice(0, 6)
      .filter((line) => line.length <= 160 && !looksLikeChatProse(line) && !/[?!]$/.test(line)),
  ]
  return candidates.map(lastModelMatch).find(Boolean) ?? null
}
