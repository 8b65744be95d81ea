export interface AgentSubagent {
  agentId: string
  label: string
  state: 'working' | 'done'
  currentTool: string
  /** 0 when unknown. */
  startedAt: number
  updatedAt: number
}

/** A coding-agent session found on the machine. */
export interface AgentSession {
  sessionId: string
  agent: 'claude-code' | 'codex'
  projectPath: string
  projectName: string
  title?: string
  /** The terminal app; "shell" or empty when it is unknown. */
  hostApp: string
  /** The session runs inside Jarn, for a background task. */
  hostedByJarn?: true
  state: 'working' | 'awaiting_input' | 'done'
  question: { text: string } | null
  /** The tool's name, a space and a short detail. */
  currentTool: string
  lastUserAsk: string
  lastMessage: string
  doneSummary: string
  subagents: AgentSubagent[]
  recentActivity: (string | { at: number; line: string; kind?: string; subagentId?: string })[]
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
}
