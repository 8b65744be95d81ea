/*
 * Turns the detected AI tools and the user's remembered sentences into a short text for the
 * planner. Tools are ranked by a score that adds installed signs to visits that fade with age,
 * listed by role, and then weighed into one recommendation for making software and one for chat.
 * The user's sentences come last, because trimming to the byte limit removes the line just before
 * the last one.
 */
import type { AiRole } from './ai-tools.ts'
import type { AiToolUse } from './tool-use.ts'

const AI_ENV_MAX_BYTES = 1400
const DAY_MS = 86_400_000
/** Fewer visits than this may be links that the user followed. */
const DELIBERATE_VISITS = 3
const CELLS_MAX = 6

const NO_MAKER =
  'nothing fits. Write a single page with `files` and open it, without asking; only for more, ask which tool they want (set one up: Claude Code, Codex, Cursor or Lovable)'
const NO_CHAT = 'nothing fits; ask which tool they want (none found; their browser to the one they name)'

const ROLE_LABEL: Record<AiRole, string> = {
  'coding-agent': 'coding agents',
  ide: 'editors',
  builder: 'app builders',
  chat: 'AI chats',
}

/** A visit counts half as much after 30 days. */
const scoreOfUse = ({ app, cli, web, last }: AiToolUse, now: number) =>
  (app ? 10 : 0) + (cli ? 12 : 0) + web * 0.5 ** (Math.max(0, now - last) / (30 * DAY_MS))

const byUse = (tools: readonly AiToolUse[], now: number) =>
  tools.toSorted((a, b) => scoreOfUse(b, now) - scoreOfUse(a, now))
const namesOf = (tools: readonly AiToolUse[]) => tools.map(({ name }) => name).join(', ')

function cell({ name, app, cli, web, last }: AiToolUse, now: number): string {
  const days = Math.floor((now - last) / DAY_MS)
  // A `last` of 0 means no known visit, which would otherwise read as one from decades ago.
  const ago = last > 0 ? `, ${days < 1 ? 'today' : `${days}d ago`}` : ''
  return `${name} (${[cli && 'cli', app && 'app', web > 0 && `web ${web} visits${ago}`].filter(Boolean).join(', ')})`
}

function pickLine(candidates: readonly AiToolUse[], now: number, none: string): string {
  const tools = byUse(candidates, now)
  const [first, second] = tools
  if (!first) return none
  if (!second) return `${first.name}, their only fitting tool: use it`
  const top = scoreOfUse(first, now)
  // A tool with both an app and a command scores 10 + 12 = 22, so it clearly beats one with 8
  // visits made just now: 22 >= 2.5 * 8 = 20.
  if (top >= 2.5 * scoreOfUse(second, now))
    return `${first.name} is their clear favorite (of ${namesOf(tools)}): use it unless they said otherwise`
  // The top two stay whatever their scores. With scores of 22, 12, 6 and 5 the bound is 5.5, so
  // the last one is dropped.
  const credible = tools.filter((tool, at) => at < 2 || scoreOfUse(tool, now) >= top / 4)
  // An installed tool goes before one known from visits alone, even if the visits score higher: 15
  // fresh visits lead an app's 10 but don't reach the 25 of a clear favorite.
  const primary = credible.find(({ app, cli }) => app || cli) ?? first
  return `no clear favorite among ${namesOf(credible.slice(0, 4))}: unless they said otherwise, proceed with their primary tool (${primary.name}) instead of asking`
}

/** Tells the planner which AI tools the user has and prefers. The user's own words are never cut. */
export function renderAiEnv(
  env: readonly AiToolUse[],
  said: readonly string[],
  now: number,
  limit = AI_ENV_MAX_BYTES,
): string {
  const used = byUse(
    env.filter(({ app, cli, web }) => app || cli || web >= DELIBERATE_VISITS),
    now,
  )
  const withRole = (role: AiRole) => used.filter(({ roles }) => roles.includes(role))
  const roles = Object.keys(ROLE_LABEL) as AiRole[]
  const lines = roles.flatMap((role) => {
    const cells = withRole(role).map((tool) => cell(tool, now))
    return cells.length > 0 ? `${ROLE_LABEL[role]}: ${cells.slice(0, CELLS_MAX).join('; ')}` : []
  })
  // A lack of editors is not reported.
  const missing = roles.filter((role) => role !== 'ide' && withRole(role).length === 0)
  if (missing.length > 0) lines.push(`none found: ${missing.map((role) => ROLE_LABEL[role]).join(', ')}`)

  const makers = used.filter((tool) => tool.roles.some((role) => role !== 'chat'))
  const quoted = said.map((text) => `"${text}"`).join(' ')
  lines.push(
    `making software (site, app, game, script): ${pickLine(makers, now, NO_MAKER)}`,
    `AI chat work: ${pickLine(withRole('chat'), now, NO_CHAT)}`,
    `the user said: ${quoted || 'nothing yet about which tool they want for what'}`,
  )
  // Removal works upwards from the chat recommendation. The last line stays even if it alone
  // exceeds the limit.
  while (lines.length > 1 && Buffer.byteLength(lines.join('\n')) > limit) lines.splice(-2, 1)
  return lines.join('\n')
}
