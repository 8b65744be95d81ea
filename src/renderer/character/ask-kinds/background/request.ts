export type FixedRequestKind = 'branches' | 'repo-briefing' | 'build-project' | 'install-dependencies'

export interface BackgroundProjectRequest {
  kind: 'agent-task' | FixedRequestKind
  /** The project that was named: a name, a quoted text or a path. Empty when none was. */
  target: string
  /** What to do, when that differs from the whole ask. */
  goal?: string
  /** The command-line agent that runs the task. */
  provider?: 'codex' | 'claude'
  ask: string
  /** The work needs no project. */
  anyProject?: boolean
  /** The ask named another machine by a noun, not by ssh. */
  machineNoun?: boolean
}

/** What made an ask a background ask. */
export type BackgroundTrigger =
  'crew' | 'cli' | 'github_search' | 'remote_machine' | 'explicit' | 'handoff_phrase' | 'repo_request'
