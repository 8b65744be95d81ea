import { userTurnsOfAsk } from '../../../shared/asks/ask-turns.ts'
import { COMMON_WORD_APPS } from '../../../shared/asks/mentions/common-word-apps.ts'
import { hasOtherMeaning } from '../../../shared/asks/mentions/other-meanings.ts'
import { normText } from '../../../shared/util/norm-text.ts'
import { isTerminalTarget } from '../focus/app-keys.ts'
import {
  APP_ALIASES,
  APP_FILLER_RE,
  APP_LEAD_RE,
  CLI_PRODUCT_AFTER_RE,
  DEICTIC_SURFACE_RE,
  POSSESSIVE_SOURCE_LEAD_RE,
  QUALIFIERS,
  REFUSED_LEAD_RE,
  SOURCE_LEAD_RE,
  TOOL_VERB_RE,
} from './app-mention-words.ts'

/** "Open pages 3 to 5", unlike "write in Notes: 2 eggs". */
const RANGE_RE = /^\d+ (?:(?:to|and|through|until) )?\d/
const NAME_MIN = 4
const FILLERS_MAX = 3
/** Jarn's own name, and that of the runtime in a development build. */
const OWN_NAME = /jarn|electron/

/** Coding agents that have an app of their own and also run in terminals. */
const AGENTS: Record<string, string> = { claude: 'claude-code', codex: 'codex' }

const QUOTED = /"[^"]*"|“[^”]*”/g
const TYPING = /\b(?:comment|enter|insert|message|paste|post|reply|say|search|send|text|type|write)\b/i
/** Words that precede a quoted name but never quoted text to be typed. */
const BEFORE_NAME = /\b(?:app|at|from|in|inside|into|launch|on|onto|open|quit|the|to|use|using|via)\s+$/i

/** Removes the text to be typed: 'write "open Chat" in Notes' is about Notes. */
const withoutTypedContent = (line: string) =>
  line.replace(QUOTED, (quoted, at: number) => {
    const before = line.slice(0, at)
    return TYPING.test(before) && !BEFORE_NAME.test(before) ? ' ' : quoted
  })

/** Whether a name refers to the app. `text` is a lower-case line padded with spaces, with the name at `at`. */
export function appMentionCounts(text: string, name: string, at: number): boolean {
  const after = normText(text.slice(at + name.length))
  if (CLI_PRODUCT_AFTER_RE.test(after) || hasOtherMeaning(name, text)) return false
  if (!COMMON_WORD_APPS.has(name)) return true
  if (/^(?:pages|numbers)$/.test(name) && RANGE_RE.test(after)) return false
  let before = text.slice(0, at)
  for (let fillers = 0; fillers < FILLERS_MAX; fillers++) before = before.replace(APP_FILLER_RE, ' ')
  return APP_LEAD_RE.test(before) || /^app(?:lication)?\b/.test(after)
}

interface Mention {
  app: string
  at: number
  length: number
}

/** "Ask Claude in my terminal" is about the terminal. */
function terminalHostingNamedAgent(mentions: readonly Mention[]): Mention | undefined {
  if (!mentions.some(({ app }) => Object.hasOwn(AGENTS, app.toLowerCase()))) return undefined
  return mentions.find(({ app }) => isTerminalTarget(app, ''))
}

/** Returns the app that a line names, or an empty string. */
export function namedAppIn(line: string, apps: readonly string[]): string {
  const text = ` ${normText(withoutTypedContent(line))} `
  const deictic = DEICTIC_SURFACE_RE.test(text)
  const usesTool = TOOL_VERB_RE.test(text)
  const isSource = (lead: string) =>
    SOURCE_LEAD_RE.test(lead) || (!usesTool && POSSESSIVE_SOURCE_LEAD_RE.test(lead))

  const candidates = new Map(apps.map((app) => [normText(app), app.trim()]))
  for (const [alias, name] of Object.entries(APP_ALIASES)) {
    const app = candidates.get(name)
    if (app !== undefined) candidates.set(alias, app)
  }

  const mentions: Mention[] = []
  for (const [name, app] of candidates) {
    if (name.length < NAME_MIN || OWN_NAME.test(name)) continue
    for (let at = text.indexOf(` ${name} `); at >= 0; at = text.indexOf(` ${name} `, at + 1)) {
      const lead = text.slice(0, at + 1)
      if (REFUSED_LEAD_RE.test(lead)) continue
      const qualifier = / ([^ ]+) $/.exec(lead)?.[1] ?? ''
      if (QUALIFIERS.has(qualifier) && !normText(app).split(' ').includes(qualifier)) continue
      if (!appMentionCounts(text, name, at + 1) || (deictic && isSource(lead))) continue
      mentions.push({ app, at, length: name.length })
      break
    }
  }
  // "Chrome Canary" isn't Chrome.
  const [first] = mentions.toSorted((one, other) => one.at - other.at || other.length - one.length)
  return (terminalHostingNamedAgent(mentions) ?? first)?.app ?? ''
}

/** Returns the app that an ask names, or an empty string. The latest turn takes precedence. */
export function askNamedApp(ask: string, apps: readonly string[]): string {
  for (const turn of userTurnsOfAsk(ask).toReversed()) {
    const app = namedAppIn(turn, apps)
    if (app) return app
  }
  return ''
}

/** Whether "Claude" or "Codex" means the session that runs in the app the user is in, and not the agent's own app. */
export function agentNameMeansLiveSession(
  app: string,
  sessions: readonly { agent: string; hostApp: string }[],
  userApp: string,
): boolean {
  const low = (name: string) => name.toLowerCase().trim()
  const name = low(app)
  const host = low(userApp)
  return (
    host !== '' &&
    Object.hasOwn(AGENTS, name) &&
    sessions.some((session) => session.agent === AGENTS[name] && low(session.hostApp) === host)
  )
}
