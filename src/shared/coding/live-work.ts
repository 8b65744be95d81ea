export type CodingAgent = 'claude-code' | 'codex'

const AGENT_NAMES: Record<CodingAgent, string> = { 'claude-code': 'Claude Code', codex: 'Codex' }

export const codingAgentName = ({ agent }: { agent: CodingAgent }): string => AGENT_NAMES[agent]

export interface AgentSubagent {
  agentId: string
  label: string
  state: 'working' | 'done'
  /** The tool's name, a space and a short detail. */
  currentTool: string
  /** 0 when unknown. */
  startedAt: number
  updatedAt: number
  /** The parent's tool call that started it; empty when unknown. */
  toolUseId: string
}

export interface AgentActivity {
  at: number
  line: string
  kind?: 'tool' | 'subagent'
  subagentId?: string
}

export interface AgentQuestion {
  text: string
  options: { label: string; description: string }[]
}

/** What a session's successful edits changed, as far as its transcript was read. */
export interface EditStats {
  additions: number
  deletions: number
  files: string[]
  scope: 'observed'
}

/** A coding-agent session found on the machine. All its texts come from the agent and are untrusted. */
export interface AgentSession {
  sessionId: string
  agent: CodingAgent
  projectPath: string
  projectName: string
  title?: string
  /** The model's display name; empty when unknown. */
  model: string
  /** The terminal app; empty when it is unknown. */
  hostApp: string
  /** The agent's process. It is set only while that process is known to run. */
  pid?: number
  /** The session runs inside Jarn, for a background task. */
  hostedByJarn?: true
  /** A run without a person at the prompt. */
  headless?: true
  state: 'working' | 'awaiting_input' | 'done'
  /** The pending question or permission prompt. */
  question: AgentQuestion | null
  /** The tool's name, a space and a short detail. */
  currentTool: string
  firstUserAsk: string
  lastUserAsk: string
  lastMessage: string
  /** The last message of the turn, when the session is done. Empty when the turn was cut short without one. */
  doneSummary: string
  turnEnded: boolean
  /** "agent" when another agent wrote the prompt of the current turn. */
  turnPrompt?: string
  editStats?: EditStats
  subagents: AgentSubagent[]
  /** How many of the subagents are sessions of their own. */
  childSessions?: number
  /** Oldest first. */
  recentActivity: AgentActivity[]
  /** 0 when unknown. */
  startedAt: number
  updatedAt: number
}

/** The uncommitted changes in a session's project. */
export interface ProjectChangeCounts {
  files: number
  additions: number
  deletions: number
  binaryFiles: number
}

/** A developer tool that runs in a terminal. */
export interface RunningTool {
  id: string
  projectPath: string
  projectName: string
  command: string
  hostApp: string
}

export interface LiveDevServer {
  /** A loopback address with its port. */
  url: string
  projectName?: string
  projectPath?: string
}

/** A simulated device that is booted on this Mac. */
export interface LiveSimulator {
  /** Its id in upper case. */
  id: string
  name: string
  /** "iOS 18 2" */
  runtime: string
  platform: 'ios' | 'watchos' | 'tvos' | 'visionos' | 'unknown'
  state: 'running'
  /** The background task that uses it. */
  taskId?: string
  projectPath?: string
  projectName?: string
}

/** "iOS 18.2" */
export const runtimeName = ({ runtime }: Pick<LiveSimulator, 'runtime'>): string =>
  runtime.replace(/(\d+) (\d+)$/, '$1.$2')
