import type { SessionRow } from '../../shared/loop/situation.ts'
import { trimmedText } from '../../shared/util/cut-text.ts'

/** The coding agents that Jarn can start and write to. */
export type StartableAgent = 'claude-code' | 'codex' | 'agy'

interface AgentProgram {
  name: string
  command: string
  page: string
  npmPackage?: string
  /** Goes on with the latest conversation of the folder. */
  resume?: string
  /** Stands before the prompt. */
  promptFlag?: string
}

export const AGENT_PROGRAMS: Record<StartableAgent, AgentProgram> = {
  'claude-code': {
    name: 'Claude Code',
    command: 'claude',
    page: 'https://www.npmjs.com/package/@anthropic-ai/claude-code',
    npmPackage: '@anthropic-ai/claude-code',
    resume: ' --continue',
  },
  codex: {
    name: 'Codex',
    command: 'codex',
    page: 'https://www.npmjs.com/package/@openai/codex',
    npmPackage: '@openai/codex',
  },
  agy: {
    name: 'Antigravity CLI',
    command: 'agy',
    page: 'https://antigravity.google',
    // It takes a prompt only for a run that ends with the answer.
    promptFlag: ' -p',
  },
}

type SessionKind = StartableAgent | 'shell'

const ALIASES: Record<string, SessionKind> = {
  claude: 'claude-code',
  'claude code': 'claude-code',
  antigravity: 'agy',
  terminal: 'shell',
}

/** The kind of session that a step names. */
export function kindOf(value: unknown): SessionKind | undefined {
  const name = trimmedText(value).toLowerCase()
  if (name === 'shell' || Object.hasOwn(AGENT_PROGRAMS, name)) return name as SessionKind
  return Object.hasOwn(ALIASES, name) ? ALIASES[name] : undefined
}

/** The coding agent of an open session; undefined for a shell. */
export function agentOfRow({ kind, cli }: Pick<SessionRow, 'kind' | 'cli'>): StartableAgent | undefined {
  const found = kindOf(kind) === 'shell' ? kindOf(cli) : kindOf(kind)
  return found === 'shell' ? undefined : found
}

export const agentName = (agent: StartableAgent): string => AGENT_PROGRAMS[agent].name
