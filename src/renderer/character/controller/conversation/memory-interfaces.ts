// What the conversation record needs of the page's memory.

import type { MemoryDraft, MemoryItem } from '../../../../shared/memory/item.ts'
import type { SessionTurn } from '../../../shared/work-sessions/session.ts'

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
