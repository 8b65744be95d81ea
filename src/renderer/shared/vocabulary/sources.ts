import type { MemoryDraft } from '../../../shared/memory/item.ts'
import { looksSecret } from '../../../shared/memory/looks-secret.ts'
import type { RecentConversation } from '../conversation/recent-conversation.ts'
import type { createSavedUrls } from '../user-settings/saved-urls.ts'
import type { MemoryRow } from './terms/learned.ts'

export interface VocabularyMemory {
  memoryEnabled(): boolean
  /** Rises when the user erases their memory. */
  memoryWipeGeneration(): number
  readMemory(): readonly MemoryRow[]
  /** Resolves to null when nothing was saved. */
  rememberDurably(draft: MemoryDraft): Promise<unknown>
}

/** What the speech vocabulary reads about the user. */
export interface VocabularySources {
  jarn: Pick<
    Window['jarn'],
    'frontmostAppInfo' | 'installedApps' | 'runningAppsDetailed' | 'workspacesList' | 'setVoiceVocabulary'
  >
  memory: VocabularyMemory
  recent: Pick<RecentConversation, 'recentTurns' | 'onRecentTurnRecorded'>
  savedUrls: Pick<ReturnType<typeof createSavedUrls>, 'peekUserSavedUrls' | 'fetchUserSavedUrls'>
  storage: Pick<Storage, 'getItem' | 'setItem'>
  locale: string
  /** Null while nobody is signed in. */
  account(): string | null
  liveProjectNames(): string[]
  worldNames(): Promise<string[]>
}

/** Empty while memory is off or unreadable. */
export function currentMemories(memory: VocabularyMemory): MemoryRow[] {
  try {
    return memory.memoryEnabled() ? memory.readMemory().filter((row) => row.validTo === undefined) : []
  } catch {
    return []
  }
}

/** The text of a correction is left out, because it names the misheard phrase. */
export const minableTexts = (rows: MemoryRow[]): string[] =>
  rows.filter(({ kind, text }) => kind !== 'vocab' && !looksSecret(text)).map(({ text }) => text)
