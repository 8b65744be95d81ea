/** A Claude Code transcript that was written recently. */
export interface RecentClaudeSession {
  projectPath: string
  projectName: string
  lastActiveMins: number
  lastActiveAgo: string
  /** The user's latest message. */
  recentTopic: string
  stack: string
  notableDeps: string[]
  branch: string
  dirtyFiles: number
  lastCommit: string
}

/** A folder in which a shell stands. */
export interface WorkTerminal {
  /** "shell" when no terminal application is among its ancestors. */
  app: string
  cwd: string
  /** The newest program that it runs; empty when there is none. */
  command: string
}

export interface LinkedSupabaseProject {
  projectName: string
  projectRef: string
}

/** The developer work that is going on now. */
export interface ActiveWorkContext {
  /** Newest first. */
  sessions: RecentClaudeSession[]
  terminals: WorkTerminal[]
  claudeCliCount: number
  supabaseProjects: LinkedSupabaseProject[]
  /** One paragraph for a model. */
  summary: string
}
