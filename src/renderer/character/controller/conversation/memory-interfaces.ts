// What the conversation record needs of the page's memory.

import type { MemoryDraft, MemoryItem } from '../../../../shared/memory/item.ts'

export interface WorkSession {
  id: string
  status: 'active' | 'paused' | 'archived'
  subject: string
  summary: string
}

export interface TurnDetails {
  apps?: string[]
  links?: { label: string; url: string }[]
  actions?: { tool: string; label: string; state: string; target?: string }[]
  memories?: string[]
}

export interface SessionTurn extends TurnDetails {
  id: string
  at: number
  prompt: string
  outcome: string
  ok: boolean
  subject: string
  urls: string[]
  app: string
  route: string
  askId?: string
}

export interface FollowOnContext {
  app: string
  url: string
  /** The ask arrived while the task that it follows was running. */
  liveTurn: boolean
  liveConversation?: boolean
  chipTap?: boolean
}

/** Returns null for every session while work sessions are switched off. */
export interface SessionStore {
  getActive(): WorkSession | null
  setActive(id: string): WorkSession | null
  pauseActive(): void
  create(firstAsk: string): WorkSession | null
  appendTurn(id: string, turn: SessionTurn): WorkSession | null
  attachTurnMemories(askId: string, memories: string[]): boolean
  retitle(id: string, text: string): void
  joinsOpenSession(ask: string, session: WorkSession, context: FollowOnContext): boolean
  isFollowOn(ask: string, session: WorkSession, context: FollowOnContext): boolean
}

export interface ProjectRef {
  name: string
  path?: string
}

export interface TurnMemory {
  noteUserModelTurn(
    turn: Pick<SessionTurn, 'prompt' | 'outcome' | 'ok' | 'app' | 'route' | 'at'> & { sessionId: string },
  ): void
  noteThreadEnd(): void
  resetUserModelForAccount(retiredSessionIds: string[]): void
  /** Returns "recent" for an ask about the task that just finished. */
  classifyAsk(ask: string): string
  remember(draft: MemoryDraft): unknown
  readMemory(): readonly MemoryItem[]
  dashboardOf(url: string): { project: string } | null
  resolveProject(hints: { url?: string; session: ProjectRef | null }): ProjectRef | null
  /** The label for memories of a route that answered from the model's own knowledge. */
  sourceLabelOf(route: string): string | undefined
}

export interface StylePreference {
  dimension: string
  value: string
}

export interface LearningMemory extends Pick<TurnMemory, 'readMemory'> {
  memoryEnabled(): boolean
  memoryBridgeScope(): string
  memoryWipeGeneration(): number
  loopMemoryWrite(
    fact: { text: string; scope: string },
    context: { threadId?: string; wipe: number },
  ): unknown
  rememberDurably(draft: MemoryDraft): Promise<MemoryItem | null>
  /** Returns null unless style memory is on and the text says nothing but how to answer. */
  parseStandaloneStyle(text: string): StylePreference[] | null
  currentStyle(): StylePreference[]
  commitStyle(prefs: StylePreference[], threadId: string | undefined): readonly unknown[]
}
